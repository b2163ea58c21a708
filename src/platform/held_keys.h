// The keys that are down on the keyboard, whichever program they are pressed for.
#pragma once

#include <bitset>

namespace ivra {

using HeldKeys = std::bitset<256>;  // by the codes of the X server

HeldKeys held_keys(void* x_display);  // null: the desktop has none, and tells nobody

}  // namespace ivra
