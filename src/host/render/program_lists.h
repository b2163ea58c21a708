// Which shader programs a game needs is known from lists, so that they are built before it starts.
#pragma once

#include <string>

namespace ivra {

// Files, of which either may be missing or have no place.
struct ProgramLists {
    std::string shipped;  // came with Ivra
    std::string user;     // the player's own, which grows while the game runs
};

// Makes the folder of the player's list.
ProgramLists program_lists(const std::string& game);

}  // namespace ivra
