// The state of a player's devices in one frame, and functions that read bindings from it. These functions
// never access the devices themselves.
#pragma once

#include <array>
#include <bitset>
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "host/input/buttons.h"
#include "host/input/keyboard.h"
#include "host/input/pointing/aim.h"
#include "library/game.h"
#include "options/bindings.h"

namespace ivra {

struct PadState {
    std::array<int16_t, 6> axes{};  // in SDL's order, adjusted for the sticks' dead zones
    uint16_t trigger_level = 1;     // a trigger counts as pressed from this value on
    Buttons buttons;
    std::bitset<32> taken;  // buttons that were pressed for a hotkey
    // Buttons that the pad does not have. If a binding requires the player to hold such a button, the player
    // holds the guide button instead.
    std::bitset<32> missing;
};

// While another window is active, an axis can only move back towards its resting position. Returns the
// position that the game sees.
int16_t towards_rest(int16_t before, int16_t rest, int16_t now);

struct JoystickAxis {
    int16_t value = 0;
    int16_t rest = 0;  // the value of a released pedal, or of an untouched stick
    // True for a pedal or handbrake on a device of its own: the device has fewer than two buttons, and the
    // axis rests at one end.
    bool is_pedal = false;
};

// A wheel's axes and buttons for gas, brake, left and right paddle, start and select, in this order.
using WheelParts = std::array<std::optional<Binding>, 6>;

struct JoystickState {
    std::string guid;
    std::vector<std::optional<JoystickAxis>> axes;  // empty if the axis has not moved yet
    Buttons buttons;                                // including the hats' directions, see hat_button()
    WheelParts wheel_parts;
};

// Returns the button number that stands for a hat's direction. These numbers are higher than those of real
// buttons.
uint32_t hat_button(uint32_t hat, Binding::Part direction);

struct PlayerDevices {
    const Keyboard& keyboard;
    const PadState* pad = nullptr;
    const JoystickState* joystick = nullptr;
    bool plays_with_joystick = true;  // false if the player uses another device, such as the pad
    std::span<const JoystickState* const> joysticks = {};  // all plugged-in joysticks
    std::optional<Aim> aim = {};
};

bool is_pressed(const PlayerDevices& devices, const Binding& binding);
bool is_any_pressed(const PlayerDevices& devices, const BindingList& bindings);

// Like is_pressed(), but a joystick button also counts if it was already held when the game began. A real
// gear lever, for example, may be in gear at that time.
bool stands_in(const PlayerDevices& devices, const Binding& binding);

// Reads an analog control's value from the device that is bound to it. `steering_factor` multiplies the
// position of a wheel. Empty if the device is not plugged in, or has not moved yet.
std::optional<uint16_t> analog_value(const PlayerDevices& devices, const Binding& binding,
                                     const GameControl& control, double steering_factor);

// Converts a control's position to the value that the cabinet expects. `value` goes from 0 (left, up or
// released) to 0x10000 (right, down or pressed). If `low` is Right, Down or Pressed, the cabinet counts the
// other way round, and the value is inverted.
uint16_t cabinet_value(ControlLow low, int value);

}  // namespace ivra
