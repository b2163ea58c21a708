// Lantern River, the game that Ivra brings itself, as data/ holds it.
#pragma once

#include "library/rom_sections.h"

namespace ivra {

// From another folder of archives when one is given. Without a name where a chip is missing.
inline Game own_game(const std::string& folder = IVRA_SOURCE_DIR "/data/roms") {
    GameList games;
    if (!games.load(IVRA_SOURCE_DIR "/data/ivra-games.json")) return {};
    RomFinder finder(folder, "");
    return game_load_roms(games, finder, "lantern").value_or(Game{});
}

}  // namespace ivra
