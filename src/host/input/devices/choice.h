// Which of the plugged-in devices each player plays with.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <string>
#include <vector>

namespace ivra {

struct PluggedDevice {
    uint32_t id = 0;  // valid until the device is unplugged; 0: no device
    std::string guid;
    std::string path;
    std::string name;
    std::string lasting_name = {};  // the same at every start, from the serial number or port; may be empty
    bool has_buttons = true;        // at least two; pedals and handbrakes have fewer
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

// Whether a player may get the other player's device. WhatIsFree forbids it, and applies when a device is
// plugged in or unplugged. Anything allows it, and applies after a choice or when another game begins.
// AnythingAlone also allows it, and always applies in a game for one player.
enum class AssignmentRule : uint8_t { WhatIsFree, Anything, AnythingAlone };

// The devices' ids, sorted by port. In SDL's own list, a device that was plugged in again comes last.
std::vector<uint32_t> in_order_of_ports(std::vector<PluggedDevice> devices);

// Each player gets the device that they chose. Otherwise they keep their current one, or take the next free
// one. Separate pedals come last, and a player keeps them only until a wheel or a stick is plugged in.
PlayerIds choose_devices(std::span<const PluggedDevice> devices, const WantedDevices& wanted_devices,
                         const LastDevices& own, AssignmentRule rule);

// Like choose_devices(), but for a game with a steering wheel: prefers wheels to all other joysticks.
PlayerIds choose_wheels(std::span<const PluggedDevice> wheels, std::span<const PluggedDevice> others,
                        const WantedDevices& wanted_devices, const LastDevices& own, AssignmentRule rule);

// True if this device is the one that a player chose among several identical ones. Compares its lasting name
// or its current path.
bool is_at_path(const PluggedDevice& device, const WantedDevice& wanted);

// Follows the lasting name of a port, which is a link, to the device's current path. A path that does not
// exist is returned unchanged.
std::string resolve_device_path(const std::string& path);
// The lasting name of the port that the device is plugged into. It stays the same when the computer restarts.
// Empty if the port has none.
std::string lasting_device_path(const std::string& path,
                                const std::string& ports_folder = "/dev/input/by-path");
// The lasting name of a device with this serial number, without the characters that are not safe in the
// settings. Empty if no characters are left.
std::string serial_name(uint16_t vendor, uint16_t product, const char* serial);

}  // namespace ivra
