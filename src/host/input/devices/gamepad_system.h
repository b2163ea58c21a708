// SDL looks for pads and joysticks as long as a GamepadSystem exists: from the program's start to its end, so
// that devices keep their ids from one game to the next.
#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "host/input/devices/choice.h"

namespace ivra {

// False if the player wants to play with the keyboard alone.
bool controllers_are_wanted();

// Where the axes of a joystick stand when untouched; empty for an axis that has not moved yet.
using AxisRests = std::vector<std::optional<int16_t>>;

class GamepadSystem {
public:
    GamepadSystem();
    ~GamepadSystem();
    GamepadSystem(const GamepadSystem&) = delete;
    GamepadSystem& operator=(const GamepadSystem&) = delete;

    // Remembered from one game to the next.
    std::string game;  // the last game that was played
    LastDevices pads, joysticks;
    // By SDL's device ids. A device that is plugged in again has a new id.
    std::map<uint32_t, AxisRests> axis_rests;

private:
    bool runs_ = false;
};

}  // namespace ivra
