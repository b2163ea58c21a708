#include "platform/held_keys.h"

#include <X11/Xlib.h>

namespace ivra {

HeldKeys held_keys(void* x_display) {
    HeldKeys held;
    if (!x_display) return held;
    char bytes[32] = {};
    XQueryKeymap(static_cast<Display*>(x_display), bytes);
    for (size_t key = 0; key < held.size(); ++key) held[key] = bytes[key / 8] >> (key % 8) & 1;
    return held;
}

}  // namespace ivra
