// Names keys and pad buttons for the menu's hints. Buttons have the names that are printed on the player's
// pad.
#pragma once

#include <cstdint>
#include <string>

#include "host/ui/menu_world.h"

namespace ivra {

// The pad that the player used last. Null if the player has since pressed a key or clicked. Hints then show
// keys instead of pad buttons.
const Pad* pad_in_hand(const MenuWorld& world);
// The kind of the player's pad. Each kind has its own names for the buttons. 0 if there is no pad.
int player_pad_kind(const MenuWorld& world);
// The name of the hotkey button on the player's pad. This is the button `chosen` from the settings, or the
// guide button if the pad lacks the chosen button.
std::string hotkey_button_label(const MenuWorld& world, uint8_t chosen);

// The name of the pad button for a menu step, such as "A" for MenuStep::Press. Players see the name even
// without a pad, so that they know they could use a pad. Empty if the step has no pad button.
std::string step_label(const MenuWorld& world, MenuStep step);
// The names of the key and the pad button for a menu step: "Enter or A".
std::string step_keys(const MenuWorld& world, MenuStep step);
// If the player last used a pad, names the pad button for a menu step. Otherwise, names the key.
std::string step_hint(const MenuWorld& world, MenuStep step);
// The name of the key or button that cancels the binding of a control. This is the hotkey button if the
// player last used a pad, otherwise Escape.
std::string cancel_hint(const MenuWorld& world);

}  // namespace ivra
