// Loads a state, unless it was made with another game.
#pragma once

#include <cstdio>
#include <string>

#include "base/state_file.h"

namespace ivra {

// Restores a state. `list` reads everything that follows the game's name in the file. Prints an error line
// and returns false if the state is refused; the board is then unchanged.
template <class List>
[[nodiscard]] bool restore_state_of(const std::string& game, StateFile& file, List list) {
    return file.restore([&] {
        if (file.of_game(game)) return list();
        if (!file.game().empty())
            std::fprintf(stderr, "ERROR: load state: '%s' is not a state of %s\n", file.path().c_str(),
                         game.c_str());
        return false;
    });
}

}  // namespace ivra
