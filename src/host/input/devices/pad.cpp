/*
 * Turns SDL's axis and button events for one gamepad into a PadState, and sends rumble back to the
 * pad. Raw axis positions are kept apart from the tuned ones, so a new tuning or a return to the
 * window can recompute the state without new events. Button events update the state first and are
 * then checked for hotkeys, which depend on the button that the player holds. While the player is
 * away, axes and buttons can only move towards rest.
 */
#include "host/input/devices/pad.h"

#include <algorithm>
#include <cmath>
#include <cstdio>

#include "base/bytes.h"
#include "host/input/devices/joystick.h"

namespace ivra {

namespace {

constexpr int full = 0x7fff;

// Moves a stick in the dead zone to the middle, because a released stick does not stop there exactly. Outside
// the dead zone, the stick still covers its full range.
void cut_dead_zone(int percent, int16_t& x, int16_t& y) {
    if (percent <= 0) return;
    const double zone = percent / 100.0;
    const double right = static_cast<double>(x) / full;
    const double down = static_cast<double>(y) / full;
    const double way = std::hypot(right, down);
    // With a zone of 20% and a stick pushed 60% to the right, the factor is (0.6 - 0.2) / 0.8 /
    // 0.6, so x becomes 50% of full. A centred stick has a `way` of 0 and takes the first branch,
    // which avoids dividing by zero. In a corner, the result can exceed full, so each axis goes
    // through limit_16().
    const double factor = way <= zone ? 0 : (way - zone) / (1 - zone) / way;
    const auto axis = [&](double value) { return limit_16(std::round(value * factor * full)); };
    x = axis(right);
    y = axis(down);
}

// The index of a slot is the number of its Hotkey, so the slots must stay in the order of that
// enum. If two slots have the same button, the first one wins.
std::optional<Hotkey> hotkey_of(const Hotkeys& hotkeys, uint8_t button) {
    const auto slot = std::ranges::find(hotkeys.slots, std::optional(button), &HotkeySlot::pad);
    if (slot == hotkeys.slots.end()) return {};
    return static_cast<Hotkey>(slot - hotkeys.slots.begin());
}

}  // namespace

uint8_t held_button(SDL_JoystickID pad, uint8_t chosen) {
    // SDL finds only opened pads here. For a pad that is not open, the chosen button is returned
    // unchecked.
    SDL_Gamepad* const handle = SDL_GetGamepadFromID(pad);
    const bool is_missing = handle && !SDL_GamepadHasButton(handle, static_cast<SDL_GamepadButton>(chosen));
    return is_missing ? Hotkeys::guide_button : chosen;
}

std::unique_ptr<Pad> Pad::open(SDL_JoystickID id, const PadTunings& tunings) {
    SDL_Gamepad* const handle = SDL_OpenGamepad(id);
    if (!handle) {
        std::fprintf(stderr, "ERROR: gamepad %u: %s\n", id, SDL_GetError());
        return {};
    }
    PluggedDevice device = plugged_device(id, SDL_GetGamepadName(handle));
    std::printf("pad: '%s' plugged, %s at %s\n", device.name.c_str(), device.guid.c_str(),
                device.path.c_str());
    return std::unique_ptr<Pad>(new Pad(handle, std::move(device), tunings));
}

Pad::Pad(SDL_Gamepad* handle, PluggedDevice device, const PadTunings& tunings)
    : handle_(handle), device_(std::move(device)) {
    // SDL reports changes, so the current positions and held buttons are read once here.
    // Otherwise, they would stay unknown until the player moves them.
    for (int axis = 0; axis < SDL_GAMEPAD_AXIS_COUNT; ++axis)
        raw_axes_[axis] = SDL_GetGamepadAxis(handle, static_cast<SDL_GamepadAxis>(axis));
    tune(tunings);
    for (uint8_t button = 0; button < SDL_GAMEPAD_BUTTON_COUNT; ++button) {
        state_.missing[button] = held_button(device_.id, button) != button;
        if (SDL_GetGamepadButton(handle, static_cast<SDL_GamepadButton>(button)))
            state_.buttons.button_event(button, true);
    }
    // Buttons that were already down when the pad was opened must not count as new presses.
    state_.buttons.ignore_held();
}

void Pad::tune(const PadTunings& tunings) {
    tuning_ = tunings.of(device_.guid);
    // The threshold is a percentage: 30 gives 30 * 32767 / 100 = 9830. The level is at least 1,
    // even for a threshold of 0.
    state_.trigger_level = static_cast<uint16_t>(std::max(tuning_.trigger_threshold * full / 100, 1));
    tune_axes();
}

void Pad::tune_axes() {
    // Works on a copy, because cutting the dead zone from values that were already cut would
    // shrink them again. Both axes of a stick are needed for its distance from the middle, so one
    // event recomputes them all.
    std::array<int16_t, 6> axes = raw_axes_;
    cut_dead_zone(tuning_.dead_zone, axes[SDL_GAMEPAD_AXIS_LEFTX], axes[SDL_GAMEPAD_AXIS_LEFTY]);
    cut_dead_zone(tuning_.dead_zone, axes[SDL_GAMEPAD_AXIS_RIGHTX], axes[SDL_GAMEPAD_AXIS_RIGHTY]);
    for (size_t axis = 0; axis < axes.size(); ++axis)
        state_.axes[axis] = is_away_ ? towards_rest(state_.axes[axis], 0, axes[axis]) : axes[axis];
}

void Pad::axis_event(uint8_t axis, int16_t value) {
    if (axis >= raw_axes_.size()) return;
    raw_axes_[axis] = value;
    tune_axes();
}

std::optional<Hotkey> Pad::button_event(uint8_t button, bool down, const Hotkeys& hotkeys) {
    if (button >= SDL_GAMEPAD_BUTTON_COUNT) return {};
    const uint8_t holding = held_button(device_.id, hotkeys.pad_button);
    const bool guide_holds = holding == Hotkeys::guide_button;
    state_.buttons.button_event(button, down);
    // The release of a button must reach the state even while the player is away, so this return
    // comes after the update.
    if (is_away_) return {};
    if (down) state_.taken.reset(button);
    // The guide button's own hotkey triggers on release, since only then is it clear that no other
    // button was combined with it.
    if (button == holding) {
        // Only the guide button can be a hotkey by itself, because games use the other buttons.
        const bool was_alone = std::exchange(hotkey_button_alone_, guide_holds && down);
        return was_alone && !down ? hotkey_of(hotkeys, Hotkeys::guide_button) : std::nullopt;
    }
    if (!down) return {};

    hotkey_button_alone_ = false;
    // After a quick tap, is_held() stays true until the end of the frame, so this also checks is_down().
    const bool is_held = state_.buttons.is_held(holding) && state_.buttons.is_down(holding);
    const bool is_combined = button != Hotkeys::guide_button && is_held;
    const auto hotkey = is_combined ? hotkey_of(hotkeys, button) : std::nullopt;
    // While the guide button is held, each other button is taken. With another holding button,
    // only real hotkeys are taken, so other combinations still count as normal presses.
    if (is_combined && (guide_holds || hotkey)) state_.taken.set(button);
    return hotkey;
}

void Pad::ignore_held() {
    state_.buttons.ignore_held();
    hotkey_button_alone_ = false;
}

void Pad::set_away(bool away) {
    is_away_ = away;
    state_.buttons.ignore_presses(away);
    hotkey_button_alone_ = false;
    // After the return, this brings back the true stick positions, which raw_axes_ kept up to date
    // in the meantime.
    tune_axes();
}

void Pad::shake(const Rumble& rumble, uint64_t now) {
    constexpr uint32_t lasts = 10'000;  // ms
    constexpr uint64_t refresh = 5'000;
    constexpr uint64_t shortest = 50;  // ms between two changes of strength
    const Rumble none;
    const uint64_t since = now - rumble_time_;
    // An unchanged strength is sent again after 5 seconds, well before the 10 seconds of the last
    // command run out.
    if (rumble == rumble_ && (rumble == none || since < refresh)) return;
    // Starting and stopping are immediate, but a change between two strengths within 50 ms is
    // skipped. As the caller repeats the call every frame, a later frame sends it.
    if (rumble != rumble_ && rumble != none && rumble_ != none && since < shortest) return;
    // If sending fails, the old strength and time stay, so the next call tries again.
    if (!SDL_RumbleGamepad(handle_.get(), rumble.low, rumble.high, rumble == none ? 0 : lasts)) return;
    rumble_ = rumble;
    rumble_time_ = now;
}

}  // namespace ivra
