// Builds a game's ROM images from the chips in the player's folders.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "library/game.h"
#include "library/game_list.h"
#include "library/rom_finder.h"

namespace ivra {

// Reads and checks a game's chips, and returns the game with its ROM sections. If a required section cannot
// be loaded, prints error lines and returns nothing.
std::optional<Game> game_load_roms(const GameList& list, RomFinder& finder, std::string_view name);

// Returns the required chips that are missing from the player's folders. Prints nothing. Reads a file only if
// a chip must be recognised by its content.
std::vector<ChipEntry> game_missing_chips(const json_t* game, RomFinder& finder);

}  // namespace ivra
