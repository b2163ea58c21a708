#include "host/input/player_devices.h"

#include <SDL3/SDL_gamepad.h>

#include <algorithm>
#include <cmath>

#include "base/bytes.h"
#include "machine/frame_inputs.h"

namespace ivra {

namespace {

using Kind = Binding::Kind;
using Part = Binding::Part;

constexpr int half_pushed = 0x3fff;                 // an axis beyond this value counts as pressed
constexpr int centre = CabinetInputs::analog_rest;  // the cabinet's value for an axis at 0
constexpr int full = 0xffff;

constexpr uint32_t first_hat_button = 256;

bool is_hat(Part part) {
    return part >= Part::HatUp && part <= Part::HatLeft;
}

// Returns the joystick that the binding is for. Null if it is not plugged in.
//
// If the binding names a model, it is usually for an additional joystick. So if several joysticks of this
// model are plugged in, this returns one that is not the player's own.
const JoystickState* joystick_of(const PlayerDevices& devices, const Binding& binding) {
    if (binding.joystick.empty()) return devices.joystick;
    const JoystickState* found = nullptr;
    for (const JoystickState* const joystick : devices.joysticks) {
        if (joystick->guid != binding.joystick) continue;
        if (joystick != devices.joystick) return joystick;
        found = joystick;
    }
    return found;
}

// Translates a binding for a part of a wheel, such as the gas pedal, to an axis or button of this wheel. Null
// if the wheel lacks the part. Returns all other bindings unchanged.
const Binding* wheel_input(const JoystickState& joystick, const Binding& binding) {
    if (binding.part != Part::Wheel) return &binding;
    const auto& input = joystick.wheel_parts[binding.number];
    return input ? &*input : nullptr;
}

const JoystickAxis* axis_of(const JoystickState& joystick, const Binding& input) {
    if (input.number >= joystick.axes.size()) return nullptr;
    const auto& axis = joystick.axes[input.number];
    return axis ? &*axis : nullptr;
}

// Two pedals may share an axis that rests in the middle. Each pedal then has its own half.
int pedal_travel(const JoystickAxis& axis, bool inverted) {
    if (axis.rest > half_pushed) return 0x7fff - axis.value;
    if (axis.rest < -half_pushed) return inverted ? 0x7fff - axis.value : axis.value + 0x8000;
    const int64_t travel = inverted ? axis.rest - axis.value : axis.value - axis.rest;
    const int64_t longest = inverted ? axis.rest + 0x8000 : 0x7fff - axis.rest;
    return static_cast<int>(std::max<int64_t>(travel, 0) * full / longest);
}

bool is_pad_pressed(const PadState& pad, const Binding& binding) {
    if (binding.held) {
        const uint8_t held = pad.missing[*binding.held] ? uint8_t{SDL_GAMEPAD_BUTTON_GUIDE} : *binding.held;
        if (!pad.buttons.is_held(held)) return false;
    }
    if (binding.part == Part::Button)
        return pad.buttons.is_held(binding.number) && (binding.held || !pad.taken[binding.number]);
    const int16_t axis = pad.axes[binding.number];
    if (binding.part == Part::NegativeHalf) return axis < -half_pushed;
    if (binding.part == Part::PositiveHalf) return axis > half_pushed;
    return axis >= pad.trigger_level;
}

using IsButton = bool (Buttons::*)(uint32_t) const;

bool is_joystick_pressed(const JoystickState& joystick, const Binding& binding, IsButton is_pressed_now) {
    const Binding* const input = wheel_input(joystick, binding);
    if (!input) return false;
    if (input->part == Part::Button) return (joystick.buttons.*is_pressed_now)(input->number);
    if (is_hat(input->part))
        return (joystick.buttons.*is_pressed_now)(hat_button(input->number, input->part));

    const JoystickAxis* const axis = axis_of(joystick, *input);
    if (!axis) return false;
    if (input->part == Part::NegativeHalf) return axis->value < -half_pushed;
    if (input->part == Part::PositiveHalf) return axis->value > half_pushed;
    return input != &binding && pedal_travel(*axis, input->part == Part::InvertedAxis) >= centre;
}

bool is_inverted(ControlLow low) {
    return low == ControlLow::Right || low == ControlLow::Down || low == ControlLow::Pressed;
}

// A stick that is used as a pedal must be pushed down or right. With an inverted binding, it must be pushed
// up or left.
uint16_t pad_value(const PadState& pad, const Binding& binding, const GameControl& control) {
    const int axis = pad.axes[binding.number];
    const int way = binding.part == Part::InvertedAxis ? -axis : axis;
    if (binding.number < SDL_GAMEPAD_AXIS_LEFT_TRIGGER && !control.is_pedal())
        return cabinet_value(control.low, centre + way);
    const int travel = std::clamp(way, 0, 0x7fff) * full / 0x7fff;
    return static_cast<uint16_t>(is_inverted(control.low) ? full - travel : travel);
}

std::optional<uint16_t> joystick_value(const PlayerDevices& devices, const Binding& binding,
                                       const GameControl& control, double steering_factor) {
    const JoystickState* const joystick = joystick_of(devices, binding);
    const Binding* const input = joystick ? wheel_input(*joystick, binding) : nullptr;
    if (!input) return {};
    if (input->part == Part::Button) {
        if (!control.is_pedal()) return {};
        return cabinet_value(control.low, joystick->buttons.is_held(input->number) ? full : 0);
    }
    const JoystickAxis* const axis = axis_of(*joystick, *input);
    if (!axis) return {};
    const bool inverted = input->part == Part::InvertedAxis;
    if (control.is_pedal()) return cabinet_value(control.low, pedal_travel(*axis, inverted));

    int value = axis->value;
    if (control.role == ControlRole::Steer) {
        // By default, a joystick's first axis steers. But separate pedals must not turn the car of a player
        // who uses a pad.
        if (axis->is_pedal && !devices.plays_with_joystick && binding.joystick.empty()) return {};
        value = limit_16(std::round(value * steering_factor));
    }
    return cabinet_value(control.low, centre + (inverted ? -value - 1 : value));
}

uint16_t mouse_value(const Aim& aim, const Binding& binding, ControlLow low) {
    const double place = std::clamp(binding.number == 0 ? aim.x : aim.y, 0.0, 1.0);
    return cabinet_value(low, static_cast<int>(std::lround(place * full)));
}

}  // namespace

uint32_t hat_button(uint32_t hat, Part direction) {
    return first_hat_button + 4 * hat + static_cast<uint32_t>(direction) - static_cast<uint32_t>(Part::HatUp);
}

uint16_t cabinet_value(ControlLow low, int value) {
    return static_cast<uint16_t>(std::min(is_inverted(low) ? 0x10000 - value : value, full));
}

int16_t towards_rest(int16_t before, int16_t rest, int16_t now) {
    return std::clamp(now, std::min(before, rest), std::max(before, rest));
}

bool is_pressed(const PlayerDevices& devices, const Binding& binding) {
    switch (binding.kind) {
        case Kind::Key: return devices.keyboard.is_held(binding.number);
        case Kind::Pad: return devices.pad && is_pad_pressed(*devices.pad, binding);
        case Kind::Mouse:
            if (!devices.aim) return false;
            if (binding.part == Part::OffScreen) return devices.aim->off_screen;
            return binding.part == Part::Button && devices.aim->buttons[binding.number];
        case Kind::Joystick: break;
    }
    const JoystickState* const joystick = joystick_of(devices, binding);
    return joystick && is_joystick_pressed(*joystick, binding, &Buttons::is_held);
}

bool is_any_pressed(const PlayerDevices& devices, const BindingList& bindings) {
    return std::ranges::any_of(bindings,
                               [&](const Binding& binding) { return is_pressed(devices, binding); });
}

bool stands_in(const PlayerDevices& devices, const Binding& binding) {
    if (binding.kind != Kind::Joystick) return is_pressed(devices, binding);
    const JoystickState* const joystick = joystick_of(devices, binding);
    return joystick && is_joystick_pressed(*joystick, binding, &Buttons::is_down);
}

std::optional<uint16_t> analog_value(const PlayerDevices& devices, const Binding& binding,
                                     const GameControl& control, double steering_factor) {
    switch (binding.kind) {
        case Kind::Key: return {};
        case Kind::Pad:
            if (!devices.pad) return {};
            return pad_value(*devices.pad, binding, control);
        case Kind::Mouse:
            if (!devices.aim) return {};
            return mouse_value(*devices.aim, binding, control.low);
        case Kind::Joystick: break;
    }
    return joystick_value(devices, binding, control, steering_factor);
}

}  // namespace ivra
