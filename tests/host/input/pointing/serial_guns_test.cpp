/*
 * Checks the text that SerialGuns writes to guns when the cabinet's outputs change. Each gun is
 * one end of a pseudo-terminal: connect() gets the path of the other end, shake() passes on a byte
 * of outputs, and told() reads back what arrived. The last test goes through Pointers, which has
 * to connect, shake and release the gun by itself.
 */
#include "host/input/pointing/serial_guns.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <poll.h>
#include <stdlib.h>

#include "host/input/pointing/pointers.h"
#include "host/input/virtual_guns.h"

namespace ivra {
namespace {

// A pseudo-terminal that acts as a gun.
class TestGun {
public:
    explicit TestGun(uint16_t number) : gun_(::posix_openpt(O_RDWR | O_NOCTTY | O_NONBLOCK)) {
        ::grantpt(gun_.number());
        ::unlockpt(gun_.number());
        // The other end can be opened by this path only after grantpt() and unlockpt().
        port_ = {.node = ::ptsname(gun_.number()), .vendor = 0x1209, .product = number};
    }
    const PluggedSerialPort& port() const { return port_; }
    // Returns all commands that the gun receives, up to and including `last`.
    std::string told(std::string_view last) const {
        // The wait applies to each letter. A gun that stays silent ends the loop, so the test
        // fails with the text so far instead of hanging.
        constexpr int patience = 20'000;  // ms
        std::string all;
        pollfd heard{gun_.number(), POLLIN, 0};
        while (!all.ends_with(last) && ::poll(&heard, 1, patience) == 1) {
            char letter;
            all += gun_.read(&letter, 1);
        }
        return all;
    }

private:
    Descriptor gun_;
    PluggedSerialPort port_;
};

// Output 1 is the highest bit, output 2 the next, and so on.
constexpr uint8_t motor1 = 0x80, motor2 = 0x40, recoil2 = 0x20, unused = 0x10;

class SerialGunsTest : public testing::Test {
protected:
    static GameOutput output(const char* id, uint32_t number) {
        return {id, id, number, OutputRole::Rumble, 0};
    }
    using Target = OutputRoute::Target;
    // The second value of a route is the player, counted from 0. Output "d" has no target. The
    // optional lets a test destroy SerialGuns early.
    std::optional<SerialGuns> guns_{
        std::in_place, std::vector{output("a", 1), output("b", 2), output("c", 3), output("d", 4)},
        OutputRoutes{
            {"a", {Target::Motor, 0}}, {"b", {Target::Motor, 1}}, {"c", {Target::Recoil, 1}}, {"d", {}}}};
    void shake(uint8_t outputs) { guns_->shake(std::array{outputs}); }
};

TEST_F(SerialGunsTest, TheCabinetsMotorsShakeTheGunsThatTheyDrive) {
    const TestGun first(1), second(2);
    const std::vector ports = {second.port(), first.port()};
    guns_->connect({1, 2}, ports);
    shake(motor1 | unused);
    shake(motor2 | recoil2);
    shake(recoil2);
    shake(0);
    guns_->connect({1, 2}, ports);  // something else was plugged in
    shake(motor2);
    guns_->connect({1, {}}, ports);  // player 2 chooses another gun
    // motor2 with recoil2 gives F1F0, recoil2 alone F0, and the later motor2 F1. Connecting the
    // same gun again sends no second S6, and E follows when the player gives the gun up.
    EXPECT_EQ(second.told("E"), "S6F1F0F0F1E");
    shake(motor1 | motor2);
    guns_.reset();
    // This gun stayed connected while player 2's was dropped. Its E comes from the destruction of
    // SerialGuns.
    EXPECT_EQ(first.told("E"), "S6F1F1E");
}

TEST_F(SerialGunsTest, AGunThatWasUnpluggedRecoilsAgainAfterItIsBack) {
    const SerialGuns::Numbers only_second = {std::nullopt, 2};
    auto gun = std::make_optional<TestGun>(2);
    guns_->connect(only_second, {gun->port()});
    gun.reset();
    shake(recoil2);  // no gun is plugged in
    // In the second round, connect() is not told that the gun was gone. The new terminal may even
    // have the old path, yet the gun has to get S6 again before it can recoil.
    for (const bool is_noticed : {true, false}) {
        if (is_noticed) guns_->connect(only_second, {});
        gun.emplace(2);
        guns_->connect(only_second, {gun->port()});
        shake(recoil2);
        EXPECT_EQ(gun->told("F0"), "S6F0");
        gun.reset();
    }
}

// At first, one of the cabinet's motors shakes the gun. The player then turns this off in the settings.
TEST_F(SerialGunsTest, AGunThatNothingDrivesAnyMoreRests) {
    const TestGun gun(1);
    VirtualGuns plugs;
    plugs.plug("event1", "A", 1);
    plugs.mice[0].vendor = 0x1209;
    plugs.serial_ports = {gun.port()};
    Game game;
    game.outputs = {output("a", 1)};
    const GunNames names = {"vidpid:1209:0001", ""};
    Pointers pointers(game, names, {{"a", {Target::Motor, 0}}}, plugs.finder());
    // The first round shakes the gun and then takes away the route. The second must add nothing.
    // The E arrives while `pointers` still exists, so it does not come from its destructor.
    for (int i = 0; i < 2; ++i) {
        pointers.aims({}, false);
        pointers.shake_guns(std::array{motor1});
        pointers.take_settings(names, {});
    }
    EXPECT_EQ(gun.told("E"), "S6F1E");
}

}  // namespace
}  // namespace ivra
