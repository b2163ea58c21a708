// Which of the plugged devices each player plays with.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <string>
#include <vector>

namespace ivra {

struct PluggedDevice {
    uint32_t id = 0;  // as long as it is plugged in; 0 is none
    std::string guid;
    std::string path;
    std::string name;
    std::string lasting_name = {};  // the same at every start: its serial number or its port. Or nothing
    bool has_buttons = true;        // more than one. Pedals and handbrakes have one or none
};

// What the settings remember of a device that a player chose.
struct WantedDevice {
    std::string guid = {};
    std::string path = {};
    bool operator==(const WantedDevice&) const = default;
};

using PlayerIds = std::array<uint32_t, 2>;
using WantedDevices = std::array<WantedDevice, 2>;
using LastDevices = std::array<PluggedDevice, 2>;  // the last that each player had

// Whether a player may get what the other one has: as they choose, but not as a device comes or goes. Whoever
// plays alone always may.
enum class AssignmentRule : uint8_t { WhatIsFree, Anything, AnythingAlone };

// Their numbers. SDL lists what was plugged in again after all others; the ports stay as they are.
std::vector<uint32_t> in_order_of_ports(std::vector<PluggedDevice> devices);

// Each player gets the device they chose, or keeps theirs, or takes the next free one. Pedals alone come
// last, and a player keeps them only until a wheel or a stick is plugged in.
PlayerIds choose_devices(std::span<const PluggedDevice> devices, const WantedDevices& wanted_devices,
                         const LastDevices& own, AssignmentRule rule);

// The same for a game with a steering wheel: wheels go to players before other joysticks do.
PlayerIds choose_wheels(std::span<const PluggedDevice> wheels, std::span<const PluggedDevice> others,
                        const WantedDevices& wanted_devices, const LastDevices& own, AssignmentRule rule);

// Whether this is the one among equal ones: by its lasting name, or by the path that it has now.
bool is_at_path(const PluggedDevice& device, const WantedDevice& wanted);

// Ports have lasting names, which are links to the names of this start. A path that is gone stays as it is.
std::string resolve_device_path(const std::string& path);
// The name that the device's port has at every start, or nothing.
std::string lasting_device_path(const std::string& path,
                                const std::string& ports_folder = "/dev/input/by-path");
// The lasting name of a device with this serial number, or nothing. Whatever it tells, the settings can hold
// it.
std::string serial_name(uint16_t vendor, uint16_t product, const char* serial);

}  // namespace ivra
