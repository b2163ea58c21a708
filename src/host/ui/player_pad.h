// Finds the pad that the player uses, and the names that the menu shows for its buttons and for keys.
#pragma once

#include <cstdint>
#include <string>

#include "host/ui/menu_world.h"

namespace ivra {

// The pad that the player used last. Null if the player has used a key or the mouse since. Hints then name
// keys instead of buttons.
const Pad* pad_in_hand(const MenuWorld& world);
// The kind of the pad whose button names the menu shows. This is the pad that was used last. If a key or the
// mouse was used last, it is player 1's pad, or else player 2's pad. 0 if there is no pad.
int player_pad_kind(const MenuWorld& world);
// The name of the hotkey button on that pad. `chosen` is the button in the settings, which some pads lack.
std::string hotkey_button_label(const MenuWorld& world, uint8_t chosen);

// The name of the pad button for a step. It is returned even if there is no pad, so that players learn about
// the button. Empty if no button does the step.
std::string step_label(const MenuWorld& world, MenuStep step);
// Names of the step's key and pad button: "Enter or A".
std::string step_keys(const MenuWorld& world, MenuStep step);
// Names the step's button if the player used a pad last, and the step's key otherwise. Empty if the step has
// no such button or key.
std::string step_hint(const MenuWorld& world, MenuStep step);
// Names the key or button that cancels the binding of a control. This is the hotkey button if the player used
// a pad last, otherwise Escape.
std::string cancel_hint(const MenuWorld& world);

}  // namespace ivra
