// What the menu calls the buttons of the pad that player 1 holds.
#pragma once

#include <cstdint>
#include <string>

#include "host/ui/menu_world.h"

namespace ivra {

int player_pad_kind(const MenuWorld& world);  // 0: there is none
// What a step of the menu is asked for with on that pad; empty where there is none.
std::string step_label(const MenuWorld& world, MenuStep step);

}  // namespace ivra
