// The keys that are down on the keyboard, whichever program they are pressed for.
#pragma once

#include <bitset>

namespace ivra {

using HeldKeys = std::bitset<256>;  // by the codes of the X server

HeldKeys held_keys(void* x_display);  // null: the desktop has none, and tells nobody

// Those that were down when a window of this program last became active. Whoever asks only later finds keys
// among them that were pressed for that window already, so the X server tells it with the window's event.
HeldKeys keys_held_before_window();
void look_for_held_keys(const void* x_event);  // for each one

}  // namespace ivra
