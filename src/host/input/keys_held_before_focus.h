// Keys that were pressed for another window and are still down when Ivra's becomes active. They repeat as if
// they were pressed anew, and count only after they were let go.
#pragma once

#include <SDL3/SDL_events.h>

#include <cstdint>
#include <map>

namespace ivra {

class KeysHeldBeforeFocus {
public:
    static void watch_windows();  // before the first one opens

    void window_is_active(SDL_WindowID window);
    void look_at_releases();  // once a frame: SDL does not tell them of keys that it has not heard of

    bool take(const SDL_KeyboardEvent& key);  // false: it is none of them
    uint16_t modifiers() const;               // those among them, as SDL tells them

private:
    void* display_ = nullptr;
    std::map<uint16_t, uint16_t> keys_;  // by the keyboard's own codes; and what each modifies
};

}  // namespace ivra
