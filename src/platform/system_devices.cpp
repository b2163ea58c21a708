/*
 * Lists mice and USB serial ports through libudev. One udev context and one monitor live as long
 * as the object. Each call of mice() or serial_ports() builds a new search, which found() turns
 * into devices, and copies their details into plain structures. The monitor only tells that
 * something changed, not what, so a caller that sees have_changed() return true has to ask for the
 * lists again.
 */
#include "platform/system_devices.h"

#include <libudev.h>
#include <unistd.h>

#include <cstdlib>
#include <sstream>
#include <string_view>

#include "platform/c_pointer.h"

namespace ivra {

namespace {

using Udev = CPointer<udev, udev_unref>;
using Monitor = CPointer<udev_monitor, udev_monitor_unref>;
using Search = CPointer<udev_enumerate, udev_enumerate_unref>;
using Device = CPointer<udev_device, udev_device_unref>;

// libudev returns null for a missing property or attribute, and a std::string must not be made
// from null.
std::string text(const char* told) {
    return told ? told : "";
}

// For example, "1a2b" gives 0x1A2B, which is 6699. A missing id becomes empty text, for which
// strtoul() returns 0.
uint16_t hex_number(const char* told) {
    return static_cast<uint16_t>(std::strtoul(text(told).c_str(), nullptr, 16));
}

// Returns a name for the device's port, such as "usb-2-event-mouse". Newer systems also have a second name,
// such as "usbv2-2-event-mouse". The first name in alphabetical order exists on all systems.
std::string port_of(udev_device* device) {
    constexpr std::string_view folder = "/dev/input/by-path/";
    std::string port;
    std::istringstream links(text(udev_device_get_property_value(device, "DEVLINKS")));
    for (std::string link; links >> link;) {
        if (!link.starts_with(folder)) continue;
        const std::string name = link.substr(folder.size());
        // Picks "usb-2-event-mouse" over "usbv2-2-event-mouse", because '-' sorts before 'v'. The
        // order of the links in DEVLINKS doesn't matter.
        if (port.empty() || name < port) port = name;
    }
    return port;
}

// True if the device reports absolute x and y positions.
bool has_places(udev_device* input) {
    // Hexadecimal words, such as "100000000 3". In the last word, bit 0 stands for x and bit 1 for y.
    const std::string axes = text(udev_device_get_sysattr_value(input, "capabilities/abs"));
    constexpr unsigned long across_and_down = 3;
    // With a single word, rfind() returns npos, and npos + 1 wraps to 0, so the whole text is
    // taken. "100000000 3" gives "3", and 3 & 3 is 3: true. A missing attribute gives 0: false.
    const std::string last = axes.substr(axes.rfind(' ') + 1);
    return (std::strtoul(last.c_str(), nullptr, 16) & across_and_down) == across_and_down;
}

class UdevDevices : public SystemDevices {
public:
    UdevDevices() : udev_(udev_new()), monitor_(udev_monitor_new_from_netlink(udev_.get(), "udev")) {
        if (!monitor_) return;
        for (const char* subsystem : {"input", "tty"})
            udev_monitor_filter_add_match_subsystem_devtype(monitor_.get(), subsystem, nullptr);
        // Must come after the filters, which libudev wants before listening starts.
        udev_monitor_enable_receiving(monitor_.get());
    }

    bool have_changed() override {
        // Empties the queue, so that several events from one plugged device count as one change.
        // The monitor doesn't block: it returns null once nothing is left. Without a monitor, the
        // answer stays false.
        bool changed = false;
        while (monitor_ && Device(udev_monitor_receive_device(monitor_.get()))) changed = true;
        return changed;
    }

    std::vector<PluggedMouse> mice() const override {
        const Search search(udev_enumerate_new(udev_.get()));
        udev_enumerate_add_match_subsystem(search.get(), "input");
        // The subsystem also has entries such as "input5" and "mouse0" for the same mouse, which
        // would list it more than once.
        udev_enumerate_add_match_sysname(search.get(), "event*");
        udev_enumerate_add_match_property(search.get(), "ID_INPUT_MOUSE", "1");
        std::vector<PluggedMouse> mice;
        for (const Device& device : found(search.get())) {
            // The name, the ids and the axes are attributes of the parent. It belongs to `device`,
            // so it must not be released here.
            udev_device* const input =
                udev_device_get_parent_with_subsystem_devtype(device.get(), "input", nullptr);
            const std::string node = text(udev_device_get_devnode(device.get()));
            if (!input || node.empty()) continue;
            mice.push_back({.node = node,
                            .port = port_of(device.get()),
                            .name = text(udev_device_get_sysattr_value(input, "name")),
                            .vendor = hex_number(udev_device_get_sysattr_value(input, "id/vendor")),
                            .product = hex_number(udev_device_get_sysattr_value(input, "id/product")),
                            .is_absolute = has_places(input),
                            .is_readable = ::access(node.c_str(), R_OK) == 0});
        }
        return mice;
    }

    std::vector<PluggedSerialPort> serial_ports() const override {
        const Search search(udev_enumerate_new(udev_.get()));
        udev_enumerate_add_match_subsystem(search.get(), "tty");
        udev_enumerate_add_match_property(search.get(), "ID_BUS", "usb");
        std::vector<PluggedSerialPort> ports;
        for (const Device& device : found(search.get())) {
            ports.push_back(
                {.node = text(udev_device_get_devnode(device.get())),
                 .vendor = hex_number(udev_device_get_property_value(device.get(), "ID_VENDOR_ID")),
                 .product = hex_number(udev_device_get_property_value(device.get(), "ID_MODEL_ID"))});
        }
        return ports;
    }

    std::unique_ptr<RawMouse> open(const PluggedMouse& mouse) const override {
        return RawMouse::open(mouse.node);
    }

private:
    std::vector<Device> found(udev_enumerate* search) const {
        std::vector<Device> devices;
        udev_enumerate_scan_devices(search);
        udev_list_entry* entry;
        udev_list_entry_foreach(entry, udev_enumerate_get_list_entry(search)) {
            Device device(udev_device_new_from_syspath(udev_.get(), udev_list_entry_get_name(entry)));
            if (device) devices.push_back(std::move(device));  // null if the device has just been unplugged
        }
        return devices;
    }

    // Must be declared before monitor_, whose initializer uses it.
    const Udev udev_;
    const Monitor monitor_;
};

}  // namespace

std::unique_ptr<SystemDevices> system_devices() {
    return std::make_unique<UdevDevices>();
}

}  // namespace ivra
