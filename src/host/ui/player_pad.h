// What the menu calls the player's keys and buttons.
#pragma once

#include <cstdint>
#include <string>

#include "host/ui/menu_world.h"

namespace ivra {

// The pad that was used last, unless a key or the mouse was since. None: hints name keys.
const Pad* pad_in_hand(const MenuWorld& world);
// Whose names buttons have: those of the pad in hand, or else of player 1's or player 2's. 0: there is none.
int player_pad_kind(const MenuWorld& world);
// What the button that hotkeys are held with is called there. `chosen`: by the player, for all pads.
std::string hotkey_button_label(const MenuWorld& world, uint8_t chosen);

// What a step of the menu is asked for with on a pad, also while there is none: so players learn of it. Empty
// where no button does it.
std::string step_label(const MenuWorld& world, MenuStep step);
// The same with its key: "Enter or A".
std::string step_keys(const MenuWorld& world, MenuStep step);
// Its button where a pad is in hand, and else its key. Empty where none does it.
std::string step_hint(const MenuWorld& world, MenuStep step);
// The same for what ends the asking for a control: "Esc", or the pad's hotkey button.
std::string cancel_hint(const MenuWorld& world);

}  // namespace ivra
