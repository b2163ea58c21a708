// SDL looks for pads and joysticks as long as this lives: from the program's start to its end, so that a
// device is the same one in the next game, too.
#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "host/input/devices/choice.h"

namespace ivra {

// False when the player plays with the keyboard alone.
bool controllers_are_wanted();

// Where the axes of a joystick stand when nobody touches them, as far as they have moved yet.
using AxisRests = std::vector<std::optional<int16_t>>;

class GamepadSystem {
public:
    GamepadSystem();
    ~GamepadSystem();
    GamepadSystem(const GamepadSystem&) = delete;
    GamepadSystem& operator=(const GamepadSystem&) = delete;

    // What the games before found out.
    std::string game;  // the last one
    LastDevices pads, joysticks;
    std::map<uint32_t, AxisRests> axis_rests;  // by SDL's numbers. What is plugged in again has a new one

private:
    bool runs_ = false;
};

}  // namespace ivra
