// The state of a player's devices during a frame, and what a binding reads from it. Events have already
// filled in the state: nothing here reads a device.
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
    // Buttons that the pad lacks. In combinations with such a button, players hold the guide button instead.
    std::bitset<32> missing;
};

// While another window is active, the game only sees an axis move back towards its resting position. Returns
// the position that the game sees.
int16_t towards_rest(int16_t before, int16_t rest, int16_t now);

struct JoystickAxis {
    int16_t value = 0;
    int16_t rest = 0;  // the value of a released pedal, or of an untouched stick
};

// A wheel's axes and buttons for gas, brake, left and right paddle, start and select, in this order.
using WheelParts = std::array<std::optional<Binding>, 6>;

struct JoystickState {
    std::string guid;
    std::vector<std::optional<JoystickAxis>> axes;  // empty: the axis has not moved yet
    Buttons buttons;                                // also the hats' directions, see hat_button()
    WheelParts wheel_parts;
};

// The button number of a hat's direction. The hats' numbers begin after those of the real buttons.
uint32_t hat_button(uint32_t hat, Binding::Part direction);

struct PlayerDevices {
    const Keyboard& keyboard;
    const PadState* pad = nullptr;
    const JoystickState* joystick = nullptr;
    std::span<const JoystickState* const> joysticks = {};  // all that are plugged in: bindings may name one
    std::optional<Aim> aim = {};
};

bool is_pressed(const PlayerDevices& devices, const Binding& binding);
bool is_any_pressed(const PlayerDevices& devices, const BindingList& bindings);

// Like is_pressed(), but also counts joystick buttons that were already held when the game began, because a
// real gear lever may be in gear by then.
bool stands_in(const PlayerDevices& devices, const Binding& binding);

// Reads an analog control's value from the device that is bound to it. Steering is multiplied by `turning`.
// Empty if the device is not plugged in, or has not moved yet.
std::optional<uint16_t> analog_value(const PlayerDevices& devices, const Binding& binding,
                                     const GameControl& control, double turning);

// Converts `value` for a control whose lowest value is at `low`. `value` is between 0 (left, up or released)
// and 0x10000 (right, down or pressed).
uint16_t cabinet_value(ControlLow low, int value);

}  // namespace ivra
