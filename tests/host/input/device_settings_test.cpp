/*
 * Checks how giving a pad, joystick or light gun to a player changes the lines of the
 * "players.game" section. Each step reads the current settings through now(), applies the returned
 * changes and compares lines(), so a later step builds on what the earlier ones wrote.
 */
#include "host/input/device_settings.h"

#include <gmock/gmock.h>

namespace ivra {
namespace {

using testing::UnorderedElementsAre;
using Pair = std::pair<std::string, std::string>;

ListedDevice pad(const std::string& guid, const std::string& path, const std::string& port = "") {
    ListedDevice listed{};
    // The id is the same for each pad, so tests tell them apart by guid, path and port.
    listed.device = {.id = 1, .guid = guid, .path = path, .name = "Pad"};
    listed.port = port;
    return listed;
}

class DeviceSettingsTest : public testing::Test {
protected:
    DeviceSettings now() const { return {settings_, "game"}; }
    SettingPairs lines() const { return settings_.section("players.game"); }

    Settings settings_;
};

TEST_F(DeviceSettingsTest, APadBelongsToOnePlayer) {
    const std::vector<ListedDevice> all = {pad("a1", "/dev/one"), pad("b2", "/dev/two")};
    settings_.change(now().take_pad(0, all[0], all));
    EXPECT_THAT(lines(), UnorderedElementsAre(Pair("p1", "a1 Pad")));
    settings_.change(now().take_pad(1, all[0], all));
    // Player 1's line must go, or both would claim the same pad.
    EXPECT_THAT(lines(), UnorderedElementsAre(Pair("p2", "a1 Pad")));
    settings_.change(now().take_pad(0, all[1], all));
    EXPECT_THAT(lines(), UnorderedElementsAre(Pair("p1", "b2 Pad"), Pair("p2", "a1 Pad")));
}

TEST_F(DeviceSettingsTest, EqualPadsAreToldApartByTheirPorts) {
    // With equal guids the name is not enough, so a path line is added: the port if there is one,
    // otherwise the device path.
    const std::vector<ListedDevice> all = {pad("a1", "/dev/one", "/port/left"), pad("a1", "/dev/two")};
    settings_.change(now().take_joystick(0, all[0], all));
    settings_.change(now().take_joystick(1, all[1], all));
    EXPECT_THAT(lines(), UnorderedElementsAre(Pair("joy1", "a1 Pad"), Pair("joy1_path", "/port/left"),
                                              Pair("joy2", "a1 Pad"), Pair("joy2_path", "/dev/two")));
    settings_.change(now().take_joystick(0, all[1], all));
    // Taking the pad from player 2 removes its path line too.
    EXPECT_THAT(lines(), UnorderedElementsAre(Pair("joy1", "a1 Pad"), Pair("joy1_path", "/dev/two")));
}

TEST_F(DeviceSettingsTest, ALightGunBelongsToOnePlayer) {
    const PointerDevice gun = {.key_name = "usb-gun", .display_name = "Gun", .mouse = {}};
    settings_.change(now().take_gun(0, gun));
    settings_.change(now().take_gun(1, gun));
    EXPECT_THAT(lines(), UnorderedElementsAre(Pair("gun2", "usb-gun Gun")));
    settings_.change({{now().lay_down_gun(1), now().play_with(1, DeviceKind::Keyboard)}});
    EXPECT_THAT(lines(), UnorderedElementsAre(Pair("device2", "keyboard")));
}

}  // namespace
}  // namespace ivra
