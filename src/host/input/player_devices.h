// What a player holds in their hands during a frame, and what a binding finds there. Plain data: events
// filled it, and no device is asked.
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
    std::array<int16_t, 6> axes{};  // in SDL's order; the sticks outside their dead zone
    uint16_t trigger_level = 1;     // from where an axis counts as pressed
    Buttons buttons;
    std::bitset<32> taken;    // buttons that were pressed for a hotkey
    std::bitset<32> missing;  // the guide button is held in their place
};

// Where an axis stands for the game while another window is active: it only goes back to its rest.
int16_t towards_rest(int16_t before, int16_t rest, int16_t now);

struct JoystickAxis {
    int16_t value = 0;
    int16_t rest = 0;  // where a pedal stands when nobody presses it
};

// Where a wheel has its gas, brake, paddles, start and select, in the order of their bindings.
using WheelParts = std::array<std::optional<Binding>, 6>;

struct JoystickState {
    std::string guid;
    std::vector<std::optional<JoystickAxis>> axes;  // none: it has not moved yet
    Buttons buttons;                                // and the hats' directions, see hat_button()
    WheelParts wheel_parts;
};

// A hat's four directions are buttons after all others.
uint32_t hat_button(uint32_t hat, Binding::Part direction);

struct PlayerDevices {
    const Keyboard& keyboard;
    const PadState* pad = nullptr;
    const JoystickState* joystick = nullptr;
    std::span<const JoystickState* const> joysticks = {};  // all that are there: bindings may name one
    std::optional<Aim> aim = {};
};

bool is_pressed(const PlayerDevices& devices, const Binding& binding);
bool is_any_pressed(const PlayerDevices& devices, const BindingList& bindings);

// The same for a lever's position: it also counts when it stood there before the game began.
bool stands_in(const PlayerDevices& devices, const Binding& binding);

// A control's analog value as a binding gives it. `turning` stretches a wheel's way. Nothing while its device
// is missing, or has not moved yet.
std::optional<uint16_t> analog_value(const PlayerDevices& devices, const Binding& binding,
                                     const GameControl& control, double turning);

// A value that grows to the right, downwards or with a pedal, as the control has it. 0 to 0x10000.
uint16_t cabinet_value(ControlLow low, int value);

}  // namespace ivra
