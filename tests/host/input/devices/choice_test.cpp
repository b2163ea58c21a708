/*
 * Checks how plugged devices are dealt out to two players, and how devices and ports get their
 * names. Several tests are tables: a row gives the devices, the settings and what the players
 * have, and the loop compares the two ids that come back with the expected ones. An id of 0 stands
 * for no device. The later tests use symbolic links in a temporary folder and plain strings, so no
 * real input device is needed.
 */
#include "host/input/devices/choice.h"

#include <gtest/gtest.h>

#include "base/temporary_folder.h"
#include "host/input/devices/name.h"

namespace ivra {
namespace {

// The guid and the paths stay empty, so only the id can link a player to a plugged device.
LastDevices own(const PlayerIds& ids) {
    return {{{ids[0], "", "", ""}, {ids[1], "", "", ""}}};
}

// Devices 2 and 3 have the same guid and different ports. So the rows can tell a choice by kind
// from a choice by port.
const std::vector<PluggedDevice> three = {{1, "a", "/1", ""}, {2, "b", "/2", ""}, {3, "b", "/3", ""}};

TEST(DeviceChoice, PlayersGetWhatTheyChoseThenKeepWhatTheyHave) {
    const struct {
        const char* what;
        WantedDevices wanted_devices;
        // If a wanted port holds another kind, the port does not count. With b wanted at /1, where
        // an a is plugged in, player 1 gets the first b, which is 2. If only the kind b is wanted,
        // player 1 keeps 3, although 2 comes first. If the wanted c is not plugged in, player 1
        // keeps 2, and player 2, who has nothing, gets 1.
        PlayerIds current, chosen;
    } cases[] = {
        {"nothing chosen", {}, {}, {1, 2}},
        {"each keeps theirs", {}, {3, 1}, {3, 1}},
        {"by its port", {{{.guid = "b", .path = "/3"}, {}}}, {}, {3, 1}},
        {"another kind at that port", {{{.guid = "b", .path = "/1"}, {}}}, {}, {2, 1}},
        {"of the chosen kind, their own", {{{.guid = "b"}, {}}}, {3, 2}, {3, 2}},
        {"the chosen one is not there", {{{.guid = "c", .path = "/9"}, {}}}, {2, 0}, {2, 1}},
    };
    for (const auto& [what, wanted_devices, current, chosen] : cases)
        EXPECT_EQ(choose_devices(three, wanted_devices, own(current), AssignmentRule::Reassign), chosen)
            << what;
}

// Two identical devices were unplugged. Now one device is plugged in: one of these two, or a different one.
TEST(DeviceChoice, WhatComesBackIsThePlayersWhoHadIt) {
    // Both have the guid a, so only the last field tells them apart: a serial number for player
    // 1's device, a port for player 2's.
    const LastDevices had = {{{1, "a", "/1", "", "serial:1"}, {2, "a", "/2", "", "/port"}}};
    const struct {
        const char* what;
        // An a in /port goes to player 2, even if player 1 wants that guid. A b in /port is not
        // the device that was there, so player 1 gets it. In the last row, the wanted serial:3
        // decides for player 2, although the wanted guid is a and the device has b.
        PluggedDevice back;
        WantedDevices wanted_devices;
        PlayerIds chosen;
    } cases[] = {
        {"in the same port", {3, "a", "/port", ""}, {}, {0, 3}},
        {"although player 1 would like it", {3, "a", "/port", ""}, {{{.guid = "a"}, {}}}, {0, 3}},
        {"another kind in that port", {3, "b", "/port", ""}, {}, {3, 0}},
        {"in another port", {3, "a", "/1", ""}, {}, {3, 0}},
        {"by its number, with a cable", {3, "b", "/2", "", "serial:1"}, {}, {3, 0}},
        {"chosen by its number", {3, "b", "/2", "", "serial:3"}, {{{}, {"a", "serial:3"}}}, {0, 3}},
    };
    for (const auto& [what, back, wanted_devices, chosen] : cases)
        EXPECT_EQ(choose_devices({&back, 1}, wanted_devices, had, AssignmentRule::KeepDevices), chosen)
            << what;
}

TEST(DeviceChoice, OrderIsThatOfThePortsWhateverWasPluggedInAgain) {
    // The number in a path counts as a number: event9 goes before event10, although text order
    // would put event10 first. Devices without a path come first and keep the order in which they
    // were given, here 2 before 1.
    EXPECT_EQ(in_order_of_ports(
                  {{4, "a", "/event10", ""}, {5, "a", "/event9", ""}, {2, "b", "", ""}, {1, "b", "", ""}}),
              (std::vector<uint32_t>{2, 1, 5, 4}));
}

TEST(DeviceChoice, WheelsGoBeforeOtherJoysticks) {
    const std::vector<PluggedDevice> sticks = {{1, "s", "", ""}, {2, "s", "", ""}};
    const std::vector<PluggedDevice> wheel = {{3, "w", "", ""}};
    // Player 1 has stick 1, but a wheel that nobody has replaces it, even with KeepDevices.
    EXPECT_EQ(choose_wheels(wheel, sticks, {}, own({1, 2}), AssignmentRule::KeepDevices), (PlayerIds{3, 2}));
    // Player 2 already has the wheel, so player 1 cannot get it and keeps the stick.
    EXPECT_EQ(choose_wheels(wheel, sticks, {}, own({1, 3}), AssignmentRule::KeepDevices), (PlayerIds{1, 3}));
    EXPECT_EQ(choose_wheels({}, sticks, {}, {}, AssignmentRule::KeepDevices), (PlayerIds{1, 2}));
    // Player 1 chose this kind of stick, but player 2 already has the only one.
    const WantedDevices wanted_devices = {{{.guid = "s"}, {}}};
    // This is stick 2, the one that player 2 has.
    const std::span<const PluggedDevice> only_one = std::span(sticks).last(1);
    EXPECT_EQ(choose_wheels(wheel, only_one, wanted_devices, own({0, 2}), AssignmentRule::KeepDevices),
              (PlayerIds{3, 2}));
}

TEST(DeviceChoice, PedalsAloneComeLastUnlessTheyWereChosen) {
    // Apart from the id and the guid, only the false at the end sets the pedals apart from the
    // wheel and the stick.
    const PluggedDevice pedals = {1, "p", "", "", "", false};
    const PluggedDevice wheel = {2, "w", "", ""}, stick = {3, "s", "", ""};
    const struct {
        const char* what;
        // The list that a device is in does not settle its rank. If the pedals are listed as a
        // wheel and device 3 as another joystick, player 1 still gets 3, and player 2 gets the
        // pedals. Player 1 even gives up pedals in hand when something better is there: {1, 0}
        // becomes {2, 1}.
        std::vector<PluggedDevice> wheels, others;
        WantedDevices wanted_devices;
        PlayerIds current, chosen;
    } cases[] = {
        {"listed first", {}, {pedals, stick}, {}, {}, {3, 1}},
        {"SDL takes them for a wheel", {pedals, wheel}, {}, {}, {}, {2, 1}},
        {"and the wheel for a stick", {pedals}, {stick}, {}, {}, {3, 1}},
        {"which the player keeps", {pedals}, {wheel, stick}, {}, {3, 0}, {3, 2}},
        {"chosen", {}, {pedals, stick}, {{{.guid = "p"}, {}}}, {}, {1, 3}},
        {"the wheel is switched on later", {pedals, wheel}, {}, {}, {1, 0}, {2, 1}},
        {"the stick is plugged in later", {}, {pedals, stick}, {}, {1, 0}, {3, 1}},
        {"there is nothing else", {pedals}, {}, {}, {0, 1}, {0, 1}},
    };
    for (const auto& [what, wheels, others, wanted_devices, current, chosen] : cases)
        EXPECT_EQ(choose_wheels(wheels, others, wanted_devices, own(current), AssignmentRule::Reassign),
                  chosen)
            << what;
}

TEST(DeviceChoice, PortIsFoundByItsLastingName) {
    const TemporaryFolder folder;
    const std::string device = "/dev/null";  // a device node, like a pad's
    const std::string port = folder / "ports/pci-0000:00:14.0-usb-0:2:1.0-event-joystick";
    std::filesystem::create_directory(folder / "ports");
    // The link's target is relative, so it has to be resolved from the folder of the link, not
    // from the working directory.
    std::filesystem::create_symlink(std::filesystem::relative(device, folder / "ports"), port);
    std::filesystem::create_symlink("/dev/zero", folder / "ports/another");
    // The target does not exist. The search must pass over such a link, and not stop with an
    // error.
    std::filesystem::create_symlink("../event8", folder / "ports/that-is-gone");
    EXPECT_EQ(resolve_device_path(port), device);
    EXPECT_EQ(lasting_device_path(device, folder / "ports"), port);
    EXPECT_EQ(lasting_device_path("usb:1", folder / "ports"), "");
    EXPECT_EQ(lasting_device_path(device, folder / "none"), "");
    // What cannot be resolved comes back unchanged, be it a missing file or a name that is no
    // path.
    EXPECT_EQ(resolve_device_path(folder / "gone"), folder / "gone");
    EXPECT_EQ(resolve_device_path("usb:1"), "usb:1");
}

TEST(DeviceName, SerialNumberUpsetsNoSettings) {
    EXPECT_EQ(serial_name(0x54c, 0x9cc, "a4-53-85-0a-1b-2c"), "serial:054c:09cc:a4-53-85-0a-1b-2c");
    // Only x and 9 are left. Blanks, brackets, the comma, line ends, the other signs and both
    // bytes of the non-ASCII letter are dropped.
    EXPECT_EQ(serial_name(1, 2, " [x],\r\n#=;\xc3\x9c 9"), "serial:0001:0002:x9");
    // If no character is left, the whole name is empty. A bare prefix would be the same for all
    // such devices of a model.
    EXPECT_EQ(serial_name(1, 2, ", "), "");
    EXPECT_EQ(serial_name(1, 2, nullptr), "");
}

TEST(DeviceName, UpsetsNeitherTerminalNorSettings) {
    // C2 9B is the control character U+009B, which can start a terminal command just as ESC and a
    // bracket do. It is dropped, while the printable letter C3 9C stays. The literal is split
    // because 1 is also a hexadecimal digit and would otherwise become part of \x9b.
    EXPECT_EQ(device_name("G29 [gamepads]\r\n\033[2J\xc2\x9b"
                          "1m\x7f \xc3\x9c"),
              "G29 gamepads2J1m \xc3\x9c");
    EXPECT_EQ(device_name(nullptr), "");
}

}  // namespace
}  // namespace ivra
