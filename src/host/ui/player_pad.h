// Finds the pad that the player uses, and the names that the menu shows for its buttons and for keys.
#pragma once

#include <cstdint>
#include <string>

#include "host/ui/menu_world.h"

namespace ivra {

// The pad that the player used last. Null if a key or the mouse was used since: hints then name keys.
const Pad* pad_in_hand(const MenuWorld& world);
// The kind of the pad in hand, or else of player 1's or player 2's pad. The menu shows the names of that
// pad's buttons. 0 without a pad.
int player_pad_kind(const MenuWorld& world);
// The name of the hotkey button on the pad in hand, or else on player 1's or player 2's pad. `chosen`: the
// player's choice for all pads.
std::string hotkey_button_label(const MenuWorld& world, uint8_t chosen);

// The name of the pad button for a step. It is returned even if there is no pad, so that players learn about
// the button. Empty if no button does the step.
std::string step_label(const MenuWorld& world, MenuStep step);
// Names of the step's key and pad button: "Enter or A".
std::string step_keys(const MenuWorld& world, MenuStep step);
// The step's button if a pad is in hand, or else its key. Empty if there is none.
std::string step_hint(const MenuWorld& world, MenuStep step);
// What cancels the binding of a control: the hotkey button if a pad is in hand, or else "Esc".
std::string cancel_hint(const MenuWorld& world);

}  // namespace ivra
