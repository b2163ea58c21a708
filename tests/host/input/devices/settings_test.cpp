/*
 * Checks which lines the settings hold after players have chosen pads, joysticks and light guns,
 * and how such lines turn back into a list of guns. A choice returns changes, `settings_` applies
 * them, and the test then compares the section of the game. Every choice starts from `now()`, so
 * it builds on the lines that the earlier ones left. The light guns are virtual, which lets a test
 * decide what is plugged in and into which port.
 */
#include "host/input/devices/settings.h"

#include <gmock/gmock.h>

#include "host/input/pointing/light_guns.h"
#include "host/input/virtual_guns.h"

namespace ivra {
namespace {

using testing::UnorderedElementsAre;
using Pair = std::pair<std::string, std::string>;

// Every pad gets the id 1, so the tests cannot depend on it. Pads differ only by guid, path and
// lasting name.
ListedDevice pad(const std::string& guid, const std::string& path, const std::string& lasting_name = "") {
    ListedDevice listed{};
    listed.device = {1, guid, path, "Pad", lasting_name};
    return listed;
}

class DeviceSettingsTest : public testing::Test {
protected:
    // Makes a new object for each use, so no test depends on whether an older one notices later
    // changes.
    DeviceSettings now() const { return {settings_, "game"}; }
    // The lines may come in any order, so the tests compare them without regard to it.
    SettingPairs lines() const { return settings_.section("players.game"); }

    Settings settings_;
};

TEST_F(DeviceSettingsTest, APadBelongsToOnePlayer) {
    // The guids differ, so the guid alone names a pad, and no line with a path is written.
    const std::vector<ListedDevice> all = {pad("a1", "/dev/one"), pad("b2", "/dev/two")};
    settings_.change(now().take_pad(0, all[0], all));
    EXPECT_THAT(lines(), UnorderedElementsAre(Pair("p1", "a1 Pad")));
    // Player 2 takes the pad that player 1 has. The line p1 must go, or both players would have
    // the same pad.
    settings_.change(now().take_pad(1, all[0], all));
    EXPECT_THAT(lines(), UnorderedElementsAre(Pair("p2", "a1 Pad")));
    settings_.change(now().take_pad(0, all[1], all));
    EXPECT_THAT(lines(), UnorderedElementsAre(Pair("p1", "b2 Pad"), Pair("p2", "a1 Pad")));
}

TEST_F(DeviceSettingsTest, EqualPadsAreToldApartByTheirPorts) {
    // Only the first pad has a lasting name. For the second one, the settings have to make do with
    // its path.
    const std::vector<ListedDevice> all = {pad("a1", "/dev/one", "/port/left"), pad("a1", "/dev/two")};
    settings_.change(now().take_joystick(0, all[0], all));
    settings_.change(now().take_joystick(1, all[1], all));
    EXPECT_THAT(lines(), UnorderedElementsAre(Pair("joy1", "a1 Pad"), Pair("joy1_path", "/port/left"),
                                              Pair("joy2", "a1 Pad"), Pair("joy2_path", "/dev/two")));
    // Player 1 takes player 2's pad. Both lines of player 2 go, the guid as well as the path, and
    // player 1's path is replaced.
    settings_.change(now().take_joystick(0, all[1], all));
    EXPECT_THAT(lines(), UnorderedElementsAre(Pair("joy1", "a1 Pad"), Pair("joy1_path", "/dev/two")));
}

TEST_F(DeviceSettingsTest, ASerialNumberCountsWhereNoOtherHasIt) {
    std::vector<ListedDevice> all = {pad("a1", "/dev/one", "serial:1"), pad("a1", "/dev/two", "serial:2")};
    settings_.change(now().take_pad(0, all[0], all));
    settings_.change(now().take_pad(1, all[1], all));
    EXPECT_THAT(lines(), UnorderedElementsAre(Pair("p1", "a1 Pad"), Pair("p1_path", "serial:1"),
                                              Pair("p2", "a1 Pad"), Pair("p2_path", "serial:2")));
    settings_.change(now().take_pad(0, all[1], all));
    EXPECT_THAT(lines(), UnorderedElementsAre(Pair("p1", "a1 Pad"), Pair("p1_path", "serial:2")));
    // Now both pads report the same number, so it cannot tell them apart. The next choice has to
    // write the path /dev/two instead.
    all[0].device.lasting_name = "serial:2";
    settings_.change(now().take_pad(0, all[1], all));
    EXPECT_THAT(lines(), UnorderedElementsAre(Pair("p1", "a1 Pad"), Pair("p1_path", "/dev/two")));
}

// If only one gun of a model is known, the settings name it by its model. If two are known, the settings name
// them by their ports.
TEST_F(DeviceSettingsTest, ALightGunBelongsToOnePlayer) {
    const std::string gun = "Gun [0B9A:016A]";
    VirtualGuns plugs;
    plugs.plug("event1", "A");
    PointerDevices devices(plugs.finder()());
    // `place` is an index into the list as it is at the time of the call. The list is read anew
    // each time, because plugging in a gun changes it.
    const auto take = [&](size_t player, size_t place) {
        settings_.change(now().take_gun(player, now().guns(devices)[place]));
    };
    take(0, 0);
    EXPECT_THAT(lines(), UnorderedElementsAre(Pair("gun1", "vidpid:0b9a:016a " + gun)));
    plugs.plug("event2", "B");
    // The second gun is plugged in already, but `devices` lists it only after a refresh.
    devices.refresh();
    // The line gun1 named only the model, which meant the gun at port A. Now player 2 takes that
    // very gun. So gun1 goes, and gun2 names the port, since the model fits two guns.
    take(1, 0);
    EXPECT_THAT(lines(), UnorderedElementsAre(Pair("gun2", "path:A " + gun)));
    take(0, 1);
    EXPECT_THAT(lines(), UnorderedElementsAre(Pair("gun1", "path:B " + gun), Pair("gun2", "path:A " + gun)));
    // Both changes are applied together. The line gun2 goes and device2 appears, while player 1's
    // gun stays as it was.
    settings_.change({{now().remove_gun(1), now().play_with(1, DeviceKind::Keyboard)}});
    EXPECT_THAT(lines(), UnorderedElementsAre(Pair("gun1", "path:B " + gun), Pair("device2", "keyboard")));
}

TEST_F(DeviceSettingsTest, EveryLightGunIsListedWithItsPlayer) {
    struct Case {
        // Each letter in `plugged` is a port with a gun in it. `gun1` and `gun2` are the lines in
        // the settings, and an empty text stands for no gun.
        const char *plugged, *gun1, *gun2;
        // A line that names a port goes before one that names only the model. With guns at A and
        // B, gun2 claims A by its port, so gun1, which names the model, gets B. If only A is
        // plugged in, nothing is left for gun1, and it is listed as unplugged without a port. That
        // is why "1  unplugged" has two blanks.
        std::vector<std::string> listed;
    };
    // Two identical guns, plugged into the ports A and B.
    const Case cases[] = {
        {"AB", "vidpid:0b9a:016a Gun [0B9A:016A]", "", {"1 A", "- B"}},
        {"AB", "vidpid:0b9a:016a Gun [0B9A:016A]", "path:A Gun [0B9A:016A]", {"2 A", "1 B"}},
        {"A", "path:A Gun [0B9A:016A]", "path:B Gun [0B9A:016A]", {"1 A", "2 B unplugged"}},
        {"A", "vidpid:0b9a:016a Gun [0B9A:016A]", "path:A Gun [0B9A:016A]", {"2 A", "1  unplugged"}},
        {"", "path:B Gun [0B9A:016A]", "vidpid:0b9a:016a", {"1 B unplugged", "2  unplugged"}},
        {"B", "", "", {"- B"}}};
    for (const Case& c : cases) {
        SCOPED_TRACE(std::string(c.plugged) + ", " + c.gun1 + ", " + c.gun2);
        VirtualGuns plugs;
        for (const char port : std::string(c.plugged)) plugs.plug(std::string("event") + port, {port});
        const PointerDevices devices(plugs.finder()());
        // Every case writes both lines, so nothing is left of the case before.
        settings_.change({{{"players.game", "gun1", c.gun1}, {"players.game", "gun2", c.gun2}}});
        std::vector<std::string> listed;
        for (const auto& [gun, label, player] : now().guns(devices)) {
            // This must also hold for guns that are not plugged in, even where the settings give
            // only the model's numbers and no name.
            EXPECT_EQ(light_gun_kind(gun.display_name, gun.model_name()), LightGunKind::GunCon2);
            listed.push_back((player ? std::to_string(*player + 1) : "-") + " " + gun.mouse.port +
                             (gun.present ? "" : " unplugged"));
        }
        // The order counts here: plugged guns come first, then the missing ones by player.
        EXPECT_EQ(listed, c.listed);
    }
}

}  // namespace
}  // namespace ivra
