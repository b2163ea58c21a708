// Decides which of the plugged-in devices each player gets.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <string>
#include <vector>

namespace ivra {

struct PluggedDevice {
    uint32_t id = 0;  // valid until the device is unplugged; 0 if there is no device
    std::string guid;
    std::string path;
    std::string name;
    // Serial number or port. Unlike `path`, it stays the same when this computer restarts. May be empty.
    std::string lasting_name = {};
    bool has_buttons = true;  // false if it has fewer than two buttons, like most pedals
};

// What the settings remember about a device that a player chose.
struct WantedDevice {
    std::string guid = {};
    std::string path = {};
    bool operator==(const WantedDevice&) const = default;
};

using PlayerIds = std::array<uint32_t, 2>;
using WantedDevices = std::array<WantedDevice, 2>;
using LastDevices = std::array<PluggedDevice, 2>;  // the last device that each player had

// Whether a player can lose their device to the other player.
enum class AssignmentRule : uint8_t {
    KeepDevices,  // used when a device is plugged in or unplugged
    // A player can lose their device. Used when a player has chosen a device, and when another game begins.
    Reassign,
    PreferPlayer1  // used in games for one player: if there is only one device, player 1 gets it
};

// Returns the devices' ids, sorted by port. In SDL's own list, a device that is unplugged and plugged in
// again moves to the end.
std::vector<uint32_t> in_order_of_ports(std::vector<PluggedDevice> devices);

// Each player gets the device that they chose. If it is not plugged in, or if they chose none, they keep
// their current device or get the next free device. Pedals alone are a last resort: they are replaced when a
// wheel or a stick is plugged in.
PlayerIds choose_devices(std::span<const PluggedDevice> devices, const WantedDevices& wanted_devices,
                         const LastDevices& own, AssignmentRule rule);

// Like choose_devices(), but for a game with a steering wheel: prefers wheels to all other joysticks.
PlayerIds choose_wheels(std::span<const PluggedDevice> wheels, std::span<const PluggedDevice> others,
                        const WantedDevices& wanted_devices, const LastDevices& own, AssignmentRule rule);

// True if the player chose this very device, not just its model. Compares serial numbers or ports.
bool is_at_path(const PluggedDevice& device, const WantedDevice& wanted);

// Resolves a link from lasting_device_path() to the device's current path. If the device is not plugged in,
// returns the link unchanged.
std::string resolve_device_path(const std::string& path);
// Returns the path of a link to the device. The link is named after the device's port, so it stays the same
// when this computer restarts. Empty if the system has no such link.
std::string lasting_device_path(const std::string& path,
                                const std::string& ports_folder = "/dev/input/by-path");
// Returns the text that identifies a device in the settings, such as "serial:054c:09cc:a4-53-85". Only the
// letters, digits and hyphens of the serial number are used. Empty if there are none.
std::string serial_name(uint16_t vendor, uint16_t product, const char* serial);

}  // namespace ivra
