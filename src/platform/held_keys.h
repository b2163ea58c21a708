// The keys that are held on the keyboard, whichever program has the focus.
#pragma once

#include <bitset>

namespace ivra {

using HeldKeys = std::bitset<256>;  // indexed by the X server's key codes

HeldKeys held_keys(void* x_display);  // no keys if `x_display` is null, as on Wayland

// The keys that were already held when the player last switched to a window of this program. held_keys() also
// returns keys that were pressed later.
HeldKeys keys_held_before_window();
void look_for_held_keys(const void* x_event);  // call this with every X event

}  // namespace ivra
