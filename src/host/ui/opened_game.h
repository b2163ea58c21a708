// For the menu item "Open game...". The player picks an archive in any folder, and opened_game() finds the
// game that belongs to it.
#pragma once

#include <optional>
#include <string>

#include "host/ui/file_dialog.h"
#include "library/game_list.h"

namespace ivra {

// A game to start.
struct ChosenGame {
    std::string name;         // empty: no game
    std::string folder = {};  // the archive's folder if the player opened an archive, otherwise empty

    bool operator==(const ChosenGame&) const = default;
};

// The game whose archive the player picked. Archives are named after their games. If the result is empty,
// `message` says why, unless the player cancelled.
std::optional<ChosenGame> opened_game(const FileDialog::Answer& answer, const GameList& games,
                                      std::string& message);

}  // namespace ivra
