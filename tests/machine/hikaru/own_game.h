// Lantern River, the game that Ivra brings itself, as data/ holds it.
#pragma once

#include "library/listed_game.h"

namespace ivra {

// From another folder of archives when one is given. Without a name where a chip is missing.
inline Game own_game(const std::string& folder = IVRA_SOURCE_DIR "/data/roms") {
    return listed_game(IVRA_SOURCE_DIR "/data/ivra-games.json", folder, "lantern");
}

}  // namespace ivra
