/*
 * Waits for a key or pad button on behalf of one hotkey and stores it. start_capture() sets
 * asked_, and from then on handle_event() accepts events; take_key() and take_pad() decide whether
 * an event gives, clears or cancels. give_key() and give_pad() change a copy of the hotkeys, end
 * the capture, note a move and save through keep(). hotkeys() loads the set again when the version
 * of the choices has changed.
 */
#include "host/ui/pages/hotkey_editor.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "host/input/devices/pad.h"
#include "host/input/keyboard.h"

namespace ivra {

namespace {

constexpr uint64_t long_press = 999'000'000;  // ns; a shorter press of Escape cancels

}  // namespace

const Hotkeys& HotkeyEditor::hotkeys() {
    // exchange() stores the new version and returns the old one, so the hotkeys are loaded once
    // for a change. The result refers to hotkeys_ itself, which is why the methods that edit take
    // a copy.
    if (std::exchange(version_, choices_.version()) != choices_.version())
        hotkeys_ = Hotkeys::load(choices_.settings());
    return hotkeys_;
}

void HotkeyEditor::start_capture(const Asked& asked) {
    forget();
    asked_ = asked;
    navigation_.emplace(choices_.menu(), hotkeys());
}

void HotkeyEditor::stop_asking() {
    asked_.reset();
    escape_.reset();
    held_on_ = 0;
    is_held_alone_ = false;
}

void HotkeyEditor::forget() {
    stop_asking();
    move_.reset();
}

bool HotkeyEditor::handle_event(const SDL_Event& event) {
    if (!asked_) return false;
    switch (event.type) {
        case SDL_EVENT_KEY_DOWN:
        case SDL_EVENT_KEY_UP: take_key(event.key); return true;
        case SDL_EVENT_GAMEPAD_BUTTON_DOWN:
        case SDL_EVENT_GAMEPAD_BUTTON_UP:
        case SDL_EVENT_GAMEPAD_AXIS_MOTION: take_pad(event); return true;
        default: return false;
    }
}

// --- Keys

void HotkeyEditor::take_key(const SDL_KeyboardEvent& event) {
    const bool wants_key = asked_->place != HotkeyPlace::Pad;
    // Escape is handled before repeats are dropped: the repeats of a held key let take_escape()
    // accept it before its release.
    if (event.key == SDLK_ESCAPE && wants_key) return take_escape(event);
    if (!event.down || event.repeat) return;
    if (event.key == SDLK_ESCAPE) return stop_asking();
    if (event.key == SDLK_DELETE || event.key == SDLK_BACKSPACE)
        return wants_key ? give_key({}) : give_pad({});
    if (wants_key && event.key != SDLK_MODE && modifier_of(event.key) == 0) give_key({event.key, event.mod});
}

// A short press cancels. A long press makes Escape the hotkey.
void HotkeyEditor::take_escape(const SDL_KeyboardEvent& event) {
    if (event.down && !event.repeat) {
        escape_ = event;
        return;
    }
    // Without a stored press, this Escape was already down when the capture began. If Escape is
    // pressed at 5.0 s, a release at 5.2 s cancels, while the first repeat or release after 5.999
    // s makes it the key.
    if (!escape_) return;
    if (event.timestamp - escape_->timestamp > long_press)
        give_key({escape_->key, escape_->mod});
    else if (!event.down)
        stop_asking();
}

void HotkeyEditor::give_key(HotkeyKey key) {
    Hotkeys changed = hotkeys();
    // Copied because stop_asking() empties asked_, and the move still needs the hotkey.
    const Asked asked = *asked_;
    const size_t which = asked.place == HotkeyPlace::FirstKey ? 0 : 1;
    const auto from = changed.assign(asked.hotkey, which, key);
    stop_asking();
    move_.reset();
    if (from) move_ = {*from, asked.hotkey, changed[asked.hotkey].keys[which], {}};
    keep(changed);
}

// --- Pads

void HotkeyEditor::take_pad(const SDL_Event& event) {
    const std::vector<MenuStep> steps = navigation_->steps_of(event);
    const auto pad = pad_hotkey(event);
    const auto asks_for = [&](MenuStep step) { return std::ranges::count(steps, step) != 0; };
    if (pad && asked_->place == HotkeyPlace::Pad)
        give_pad(*pad);
    else if (asks_for(MenuStep::Back))
        stop_asking();
    else if (asks_for(MenuStep::Clear))
        asked_->place == HotkeyPlace::Pad ? give_pad({}) : give_key({});
}

// Returns the button that the player has pressed together with the hotkey button. Hotkeys::guide_button means
// that the hotkey button was pressed alone.
std::optional<uint8_t> HotkeyEditor::pad_hotkey(const SDL_Event& event) {
    if (event.type == SDL_EVENT_GAMEPAD_AXIS_MOTION) return {};
    const SDL_GamepadButtonEvent& button = event.gbutton;
    if (button.button == held_button(button.which, hotkeys().pad_button)) {
        // A press of the hotkey button sets is_held_alone_, and a second button on the same pad
        // clears it. The release reports Guide only if it is still set, so after a combination the
        // release gives nothing.
        const bool was_alone = std::exchange(is_held_alone_, button.down);
        held_on_ = button.down ? button.which : 0;
        return !button.down && was_alone ? std::optional(Hotkeys::guide_button) : std::nullopt;
    }
    if (!button.down || held_on_ != button.which) return {};
    is_held_alone_ = false;
    return button.button;
}

// A lone press that may not be used returns early and leaves the capture open, so the player can
// press another button.
void HotkeyEditor::give_pad(std::optional<uint8_t> pad) {
    Hotkeys changed = hotkeys();
    // Only the Guide button can be a hotkey by itself. All other buttons can have a use in the menu: the left
    // shoulder button, for example, shows the previous page.
    if (pad == Hotkeys::guide_button && changed.pad_button != Hotkeys::guide_button) return;
    const Hotkey hotkey = asked_->hotkey;
    // Read before assign_pad() replaces it: if the new button came from Menu, replace_menu_pad()
    // needs the old one.
    const auto had = changed[hotkey].pad;
    const auto from = changed.assign_pad(hotkey, pad);
    if (from == Hotkey::Menu) changed.replace_menu_pad(had);
    stop_asking();
    move_.reset();
    if (from) move_ = {*from, hotkey, {}, pad};
    keep(changed);
}

// --- All hotkeys

void HotkeyEditor::set_defaults() {
    forget();
    keep(Hotkeys::defaults(Hotkeys::guide_button));
}

void HotkeyEditor::set_pad_button(uint8_t button) {
    Hotkeys changed = hotkeys();
    changed.pad_conflicts(button);
    forget();
    keep(changed);
}

void HotkeyEditor::keep(const Hotkeys& changed) {
    choices_.change(hotkey_changes(changed));
}

}  // namespace ivra
