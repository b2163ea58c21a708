// What the menu calls the buttons of the pad that player 1 holds, or else player 2.
#pragma once

#include <cstdint>
#include <string>

#include "host/ui/menu_world.h"

namespace ivra {

int player_pad_kind(const MenuWorld& world);  // 0: there is none
// What a step of the menu is asked for with on a pad, also while there is none: so players learn of it. Empty
// where no button does it.
std::string step_label(const MenuWorld& world, MenuStep step);
// The same with its key: "Enter or A".
std::string step_keys(const MenuWorld& world, MenuStep step);

}  // namespace ivra
