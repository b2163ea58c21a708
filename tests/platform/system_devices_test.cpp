/*
 * Checks how devices are found and read, with simulated ones instead of real hardware. The single
 * test runs in two processes: the outer one writes the device files and starts this same
 * executable under umockdev-run, and the inner one does the checks. An environment variable tells
 * them apart, and the exit status carries the result back.
 */
#include "platform/system_devices.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <chrono>
#include <cstdlib>
#include <filesystem>

#include "base/shell.h"

namespace ivra {
namespace {

// The description of a light gun for umockdev, which simulates the devices of a computer.
constexpr const char* gun_files[][2] = {
    {"device", R"(P: /devices/usb1/1-2/input/input7
E: SUBSYSTEM=input
A: name=XGunner HID\n
A: id/vendor=1209\n
A: id/product=0003\n
A: capabilities/abs=100000000 3\n

P: /devices/usb1/1-2/input/input7/event7
N: input/event7
E: DEVNAME=/dev/input/event7
E: DEVLINKS=/dev/input/by-id/gun /dev/input/by-path/usbv2-2-event-mouse /dev/input/by-path/usb-2-event-mouse
E: SUBSYSTEM=input
E: ID_INPUT_MOUSE=1

P: /devices/usb1/1-2/tty/ttyACM0
N: ttyACM0
E: DEVNAME=/dev/ttyACM0
E: SUBSYSTEM=tty
E: ID_BUS=usb
E: ID_VENDOR_ID=1209
E: ID_MODEL_ID=0003
)"},
    {"ranges", R"(@DEV /dev/input/event7
EVIOCGABS(0) 0 F401000000000000E8030000000000000000000000000000
EVIOCGABS(1) 0 FA00000000000000E8030000000000000000000000000000
)"},
    {"events", R"(E: 0.000000 0003 0000 0900
E: 0.000000 0001 0110 0001
E: 0.000000 0000 0000 0000
)"},
};
// Set only for the inner run. Without it, the inner run would take itself for the outer one and
// start yet another.
constexpr const char* is_played = "IVRA_TEST_GUN";

TEST(SystemDevices, AreFoundAndReadAsTheSystemTells) {
    namespace fs = std::filesystem;
    if (!std::getenv(is_played)) {
        if (!is_installed("umockdev-run")) GTEST_SKIP() << "no umockdev";
        const TemporaryFolder folder;
        for (const auto& [name, text] : gun_files) folder.write(name, text);
        // umockdev-run preloads a library, and AddressSanitizer would refuse to start behind it
        // without this option.
        const std::string command =
            "cd " + shell_word(folder.path()) + " && ASAN_OPTIONS=verify_asan_link_order=0 " + is_played +
            "=1 umockdev-run -d device -i /dev/input/event7=ranges -e /dev/input/event7=events -- " +
            shell_word(fs::read_symlink("/proc/self/exe")) + " --gtest_filter=SystemDevices.*";
        EXPECT_EQ(std::system(command.c_str()), 0);
        return;
    }

    const auto devices = system_devices();
    const std::vector<PluggedSerialPort> ports = devices->serial_ports();
    ASSERT_EQ(ports.size(), 1u);
    EXPECT_EQ(ports[0].node, "/dev/ttyACM0");
    // The description gives the number as hexadecimal text, so "1209" must become 0x1209, which is
    // 4617.
    EXPECT_EQ(ports[0].vendor, 0x1209);
    EXPECT_EQ(ports[0].product, 3);

    const std::vector<PluggedMouse> mice = devices->mice();
    ASSERT_EQ(mice.size(), 1u);
    EXPECT_EQ(mice[0].node, "/dev/input/event7");
    // The device has three links. The expected port is the name of the by-path link with "usb-",
    // not of the "usbv2-" one that comes before it.
    EXPECT_EQ(mice[0].port, "usb-2-event-mouse");
    EXPECT_EQ(mice[0].name, "XGunner HID");
    EXPECT_EQ(mice[0].vendor, 0x1209);
    EXPECT_EQ(mice[0].product, 3);
    EXPECT_TRUE(mice[0].is_absolute && mice[0].is_readable);

    const auto mouse = devices->open(mice[0]);
    ASSERT_TRUE(mouse);
    std::array<double, 2> place{};
    bool is_down = false;
    // A limit on the loop, since a read may bring no events and the button press might never come.
    const auto end = std::chrono::steady_clock::now() + std::chrono::minutes(2);
    while (!is_down && std::chrono::steady_clock::now() < end) {
        const auto events = mouse->read();
        ASSERT_TRUE(events);
        for (const MouseEvent& event : *events) {
            if (event.kind == MouseEvent::Kind::Placed) place[event.number] = event.value;
            is_down |= event.kind == MouseEvent::Kind::Button && event.number == 0 && event.value != 0;
        }
    }
    EXPECT_TRUE(is_down);
    // The recorded event moves axis 0 to 900, which is 0.9 of its range. Axis 1 has no event, so
    // its 0.25 must come from the state in the ranges file.
    EXPECT_EQ(place, (std::array{0.9, 0.25}));
}

}  // namespace
}  // namespace ivra
