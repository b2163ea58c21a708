// Loads Lantern River, the game that comes with Ivra. Its files are in the folder data.
#pragma once

#include "library/listed_game.h"

namespace ivra {

// `folder` holds the game's archive. If a chip is missing, the returned Game has an empty name.
inline Game own_game(const std::string& folder = IVRA_SOURCE_DIR "/data/roms") {
    return listed_game(IVRA_SOURCE_DIR "/data/ivra-games.json", folder, "lantern");
}

}  // namespace ivra
