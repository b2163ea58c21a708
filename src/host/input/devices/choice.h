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

// Whether a player can lose their device to the other player.
enum class AssignmentRule : uint8_t {
    WhatIsFree,    // no, when a device is plugged in or unplugged
    Anything,      // yes, after a choice or when another game begins
    AnythingAlone  // yes, always, in a game for one player
};

// The devices' ids, sorted by port. In SDL's own list, a device that was plugged in again comes last.
std::vector<uint32_t> in_order_of_ports(std::vector<PluggedDevice> devices);

// Each player gets the device that they chose. Players who chose none keep their current device, or get the
// next free one. Separate pedals are a last resort, and are replaced when a wheel or a stick is plugged in.
PlayerIds choose_devices(std::span<const PluggedDevice> devices, const WantedDevices& wanted_devices,
                         const LastDevices& own, AssignmentRule rule);

// Like choose_devices(), but for a game with a steering wheel: prefers wheels to all other joysticks.
PlayerIds choose_wheels(std::span<const PluggedDevice> wheels, std::span<const PluggedDevice> others,
                        const WantedDevices& wanted_devices, const LastDevices& own, AssignmentRule rule);

// True if the player chose this very device, not just its model. Compares serial numbers or ports.
bool is_at_path(const PluggedDevice& device, const WantedDevice& wanted);

// Resolves a link from lasting_device_path() to the device's current path. Returns the path unchanged if it
// does not exist.
std::string resolve_device_path(const std::string& path);
// Returns a link to the device that stays valid after a restart of the computer, as long as the device is in
// the same port. Empty if the system has no such link.
std::string lasting_device_path(const std::string& path,
                                const std::string& ports_folder = "/dev/input/by-path");
// Makes a name for the settings from a device's serial number. Leaves out characters that are not safe there.
// Empty if no characters are left.
std::string serial_name(uint16_t vendor, uint16_t product, const char* serial);

}  // namespace ivra
