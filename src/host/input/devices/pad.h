// A gamepad, that is, a device whose buttons and axes SDL knows.
#pragma once

#include <SDL3/SDL_gamepad.h>

#include <array>
#include <cstdint>
#include <memory>
#include <optional>

#include "host/input/devices/choice.h"
#include "host/input/player_devices.h"
#include "options/hotkeys.h"
#include "options/known_settings.h"
#include "platform/c_pointer.h"

namespace ivra {

// The strength of a pad's two motors. The `low` motor is slow and heavy, the `high` motor fast and light.
struct Rumble {
    uint16_t low = 0, high = 0;
    bool operator==(const Rumble&) const = default;
};

// Returns the button that players of this pad hold for hotkeys and other combinations. This is the chosen
// button, or the guide button if the pad does not have the chosen one.
uint8_t held_button(SDL_JoystickID pad, uint8_t chosen);

class Pad {
public:
    // Prints an error line and returns null if the pad cannot be opened.
    static std::unique_ptr<Pad> open(SDL_JoystickID id, const PadTunings& tunings);

    const PluggedDevice& device() const { return device_; }
    const PadState& state() const { return state_; }

    void axis_event(uint8_t axis, int16_t value);
    // Returns the hotkey that the event triggers, if any.
    std::optional<Hotkey> button_event(uint8_t button, bool down, const Hotkeys& hotkeys);
    void tune(const PadTunings& tunings);
    void end_frame() { state_.buttons.end_frame(); }
    void ignore_held();
    void set_away(bool away);  // while another window is active, players can only let go of what they hold

    // Call this once per frame. The motors stop if both strengths are 0. `now` is in milliseconds.
    void shake(const Rumble& rumble, uint64_t now);

private:
    Pad(SDL_Gamepad* handle, PluggedDevice device, const PadTunings& tunings);
    void tune_axes();

    const CPointer<SDL_Gamepad, SDL_CloseGamepad> handle_;
    const PluggedDevice device_;
    PadTuning tuning_;
    std::array<int16_t, 6> raw_axes_{};
    PadState state_;
    bool hotkey_button_alone_ = false;  // no other button was pressed after the hotkey button
    bool is_away_ = false;

    Rumble rumble_;  // the last strength sent to the pad
    uint64_t rumble_time_ = 0;
};

}  // namespace ivra
