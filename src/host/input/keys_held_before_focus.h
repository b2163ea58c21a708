// Finds keys that were pressed in another window and are still held when Ivra's window gets the focus. SDL
// reports such a key as newly pressed, so it must be ignored until it is released.
#pragma once

#include <SDL3/SDL_events.h>

#include <cstdint>
#include <map>

namespace ivra {

class KeysHeldBeforeFocus {
public:
    static void watch_windows();  // call this before the first window opens

    void window_is_active(SDL_WindowID window);
    // Call this once a frame: SDL does not report the release of a key whose press it missed.
    void look_at_releases();

    bool take(const SDL_KeyboardEvent& key);  // returns true if the event must be ignored
    uint16_t modifiers() const;               // SDL's modifier bits for these keys

private:
    void* display_ = nullptr;
    // Maps the X11 code of each held key to the key's bit in SDL's modifier state. The bit is 0 if the key is
    // not a modifier, or if SDL has not reported the key yet.
    std::map<uint16_t, uint16_t> keys_;
};

}  // namespace ivra
