// Loads a game from a games list, with its chips.
#pragma once

#include <string>

#include "library/rom_sections.h"

namespace ivra {

// The game's name is empty if a chip is missing.
inline Game listed_game(const std::string& list, const std::string& folder, const std::string& name) {
    GameList games;
    if (!games.load(list)) return {};
    RomFinder finder(folder, "");
    return game_load_roms(games, finder, name).value_or(Game{});
}

}  // namespace ivra
