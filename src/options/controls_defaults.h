// What plays a game's controls when the player has bound nothing.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "options/bound_controls.h"

namespace ivra {

// The default binding lists of each control. `troubles` gets an error line for each default in the games list
// that is not a valid binding.
std::vector<std::vector<BindingList>> default_bindings(const std::vector<GameControl>& controls,
                                                       const Settings& settings, std::string_view game,
                                                       BindingTexts& texts,
                                                       std::vector<std::string>& troubles);

}  // namespace ivra
