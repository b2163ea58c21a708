// Our own game for this board, as tests/guest/rollext builds it.
#pragma once

#include <string>

#include "library/listed_game.h"

namespace ivra {

// `folder` contains the game's archive. If the archive lacks a chip, returns a game without a name.
inline Game slope_game(const std::string& folder = IVRA_SOURCE_DIR "/tests/guest/rollext/roms") {
    return listed_game(IVRA_SOURCE_DIR "/tests/guest/rollext/ivra-games.json", folder, "slope");
}

}  // namespace ivra
