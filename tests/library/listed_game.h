// Loads a game and its ROM data.
#pragma once

#include <string>

#include "library/rom_sections.h"

namespace ivra {

// Returns a game without a name if the list or a chip cannot be loaded.
inline Game listed_game(const std::string& list, const std::string& folder, const std::string& name) {
    GameList games;
    if (!games.load(list)) return {};
    RomFinder finder(folder, "");
    return game_load_roms(games, finder, name).value_or(Game{});
}

}  // namespace ivra
