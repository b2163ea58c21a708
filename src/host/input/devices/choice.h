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
};

// What the settings remember of a device that a player chose.
struct WantedDevice {
    std::string guid = {};
    std::string path = {};
    bool operator==(const WantedDevice&) const = default;
};

using PlayerIds = std::array<uint32_t, 2>;
using PlayerWishes = std::array<WantedDevice, 2>;

// Their numbers. SDL lists what was plugged in again after all others; the ports stay as they are.
std::vector<uint32_t> in_order_of_ports(std::vector<PluggedDevice> devices);

// Each player gets the device they chose, or keeps theirs, or takes the next free one. `current`: what they
// had.
PlayerIds choose_devices(std::span<const PluggedDevice> devices, const PlayerWishes& wishes,
                         const PlayerIds& current);

// The same for a game with a steering wheel: wheels go to players before other joysticks do.
PlayerIds choose_wheels(std::span<const PluggedDevice> wheels, std::span<const PluggedDevice> others,
                        const PlayerWishes& wishes, const PlayerIds& current);

// Ports have lasting names, which are links to the names of this start. A path that is gone stays as it is.
std::string resolve_device_path(const std::string& path);

}  // namespace ivra
