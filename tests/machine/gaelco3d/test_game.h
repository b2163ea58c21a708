// Our own game for this board. Its source is in tests/guest/gaelco3d. There is a version for each kind of
// board: proving, provball, provfast and provsurf.
#pragma once

#include <string>

#include "library/listed_game.h"

namespace ivra {

// `folder` holds the game's archive. If a chip is missing, the returned Game has an empty name.
inline Game test_game(const std::string& name,
                      const std::string& folder = IVRA_SOURCE_DIR "/tests/guest/gaelco3d/roms") {
    return listed_game(IVRA_SOURCE_DIR "/tests/guest/gaelco3d/ivra-games.json", folder, name);
}

}  // namespace ivra
