// The default bindings of a game's controls.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "options/bound_controls.h"

namespace ivra {

// Returns the default lists of bindings for each control. Adds an error line to `troubles` for each invalid
// default in the games list.
std::vector<std::vector<BindingList>> default_bindings(const std::vector<GameControl>& controls,
                                                       const Settings& settings, std::string_view game,
                                                       BindingTexts& texts,
                                                       std::vector<std::string>& troubles);

}  // namespace ivra
