// Makes the event that SDL sends when a key is pressed or released.
#pragma once

#include <SDL3/SDL_events.h>

namespace ivra {

inline SDL_Event key_event(SDL_Keycode key, bool down, SDL_Keymod modifiers = 0,
                           SDL_Scancode place = SDL_SCANCODE_UNKNOWN) {
    SDL_Event event{};
    event.key.type = down ? SDL_EVENT_KEY_DOWN : SDL_EVENT_KEY_UP;
    event.key.key = key;
    event.key.scancode = place;
    event.key.mod = modifiers;
    event.key.down = down;
    return event;
}

}  // namespace ivra
