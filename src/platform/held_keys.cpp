#include "platform/held_keys.h"

#include <X11/Xlib.h>

#include <utility>

namespace ivra {

static HeldKeys held_before_window;

static HeldKeys keys_of(const char (&bytes)[32]) {
    constexpr size_t first_key = 8;  // lower key codes do not exist, and their bits are undefined
    HeldKeys held;
    for (size_t key = first_key; key < held.size(); ++key) held[key] = bytes[key / 8] >> (key % 8) & 1;
    return held;
}

HeldKeys held_keys(void* x_display) {
    if (!x_display) return {};
    char bytes[32] = {};
    XQueryKeymap(static_cast<Display*>(x_display), bytes);
    return keys_of(bytes);
}

HeldKeys keys_held_before_window() {
    return held_before_window;
}

void look_for_held_keys(const void* x_event) {
    static bool is_next = false;
    const XEvent& event = *static_cast<const XEvent*>(x_event);
    if (std::exchange(is_next, false) && event.type == KeymapNotify)
        held_before_window = keys_of(event.xkeymap.key_vector);
    // Ignores the events that occur when another program's hotkey takes the focus for a moment. SDL ignores
    // these events too.
    is_next = event.type == FocusIn && event.xfocus.mode != NotifyGrab && event.xfocus.mode != NotifyUngrab;
}

}  // namespace ivra
