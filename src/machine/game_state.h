// Loads a state if it belongs to the running game.
#pragma once

#include <cstdio>
#include <string>

#include "base/state_file.h"

namespace ivra {

// Checks that the file belongs to this game. Then calls `list` to load all other parts of the file. If the
// state cannot be loaded, prints an error line, returns false and leaves the board unchanged.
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
