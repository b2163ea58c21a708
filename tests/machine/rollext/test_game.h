// Our own game for this board, as tests/guest/rollext builds it.
#pragma once

#include <string>

#include "library/rom_sections.h"

namespace ivra {

// From another folder of archives when one is given. Without a name where a chip is missing.
inline Game slope_game(const std::string& folder = IVRA_SOURCE_DIR "/tests/guest/rollext/roms") {
    GameList games;
    if (!games.load(IVRA_SOURCE_DIR "/tests/guest/rollext/ivra-games.json")) return {};
    RomFinder finder(folder, "");
    return game_load_roms(games, finder, "slope").value_or(Game{});
}

}  // namespace ivra
