// Keeps SDL's support for pads and joysticks running from Ivra's start to its end. Otherwise, devices would
// get new ids whenever another game begins.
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

struct AxisRest {
    int16_t value = 0;
    bool is_pedal = false;  // see JoystickAxis
};
// The resting positions of a joystick's axes. An entry is empty if the position is not known yet.
using AxisRests = std::vector<std::optional<AxisRest>>;

class GamepadSystem {
public:
    GamepadSystem();
    ~GamepadSystem();
    GamepadSystem(const GamepadSystem&) = delete;
    GamepadSystem& operator=(const GamepadSystem&) = delete;

    // Remembered from one game to the next.
    std::string game;  // the last game that was played
    LastDevices pads, joysticks;
    // Maps SDL's device ids to the resting positions. A device gets a new id each time it is plugged in.
    std::map<uint32_t, AxisRests> axis_rests;

private:
    bool runs_ = false;
};

}  // namespace ivra
