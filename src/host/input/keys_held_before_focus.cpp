/*
 * Keeps track of keys that were already down when a window became active, so that their events can
 * be kept from the rest of the input. The hook from watch_windows() passes X11 events on to
 * look_for_held_keys(), and window_is_active() then collects the held keys. A key leaves the list
 * when it is released.
 */
#include "host/input/keys_held_before_focus.h"

#include <SDL3/SDL_properties.h>
#include <SDL3/SDL_system.h>
#include <SDL3/SDL_video.h>

#include "host/input/keyboard.h"
#include "platform/held_keys.h"

namespace ivra {

void KeysHeldBeforeFocus::watch_windows() {
    SDL_SetX11EventHook(
        [](void*, XEvent* event) {
            look_for_held_keys(event);
            return true;  // let SDL handle the event, too
        },
        nullptr);
}

void KeysHeldBeforeFocus::window_is_active(SDL_WindowID window) {
    const SDL_PropertiesID properties = SDL_GetWindowProperties(SDL_GetWindowFromID(window));
    display_ = SDL_GetPointerProperty(properties, SDL_PROP_WINDOW_X11_DISPLAY_POINTER, nullptr);
    keys_.clear();
    const HeldKeys held = keys_held_before_window();
    // The index is the raw keycode, which take() compares with key.raw. The modifier stays 0 until
    // an event tells the SDL keycode.
    for (size_t key = 0; key < held.size(); ++key) {
        if (held[key]) keys_[static_cast<uint16_t>(key)] = 0;
    }
}

void KeysHeldBeforeFocus::look_at_releases() {
    if (keys_.empty()) return;
    const HeldKeys held = held_keys(display_);
    std::erase_if(keys_, [&](const auto& key) { return !held[key.first]; });
}

bool KeysHeldBeforeFocus::take(const SDL_KeyboardEvent& key) {
    const auto earlier = keys_.find(key.raw);
    if (earlier == keys_.end()) return false;
    // A key that is still held can send repeats, which reveal its modifier bit. After the release,
    // the next press counts as a normal one.
    if (key.down)
        earlier->second = modifier_of(key.key);
    else
        keys_.erase(earlier);
    return true;
}

uint16_t KeysHeldBeforeFocus::modifiers() const {
    uint16_t modifiers = 0;
    for (const auto& [key, modifier] : keys_) modifiers |= modifier;
    return modifiers;
}

}  // namespace ivra
