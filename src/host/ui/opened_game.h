// "Open game...": an archive that the player picks from anywhere.
#pragma once

#include <optional>
#include <string>

#include "host/ui/file_dialog.h"
#include "library/game_list.h"

namespace ivra {

// A game to start.
struct ChosenGame {
    std::string name;         // empty: no game
    std::string folder = {};  // where its archive lies, if the player has opened it there

    bool operator==(const ChosenGame&) const = default;
};

// The game whose archive the player picked. Archives are named after their games. If empty, `message` says
// why, unless the player cancelled.
std::optional<ChosenGame> opened_game(const FileDialog::Answer& answer, const GameList& games,
                                      std::string& message);

}  // namespace ivra
