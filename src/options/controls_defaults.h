// What plays a game's controls when the player has bound nothing.
#pragma once

#include <string_view>
#include <vector>

#include "options/controls.h"

namespace ivra {

// Prints one error line for each default of the games list that is no right binding.
BindingTable build_default_bindings(std::vector<GameControl> controls, const Settings& settings,
                                    std::string_view game, BindingTexts& texts);

}  // namespace ivra
