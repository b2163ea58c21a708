// The steps from the command line to the first game.
#pragma once

#include <string>

#include "base/settings.h"
#include "library/game_list.h"
#include "options/run_options.h"

namespace ivra {

// Starts the log where the settings or the environment want it. Its path, or empty when there is none.
std::string start_log(const RunOptions& command_line);

// The player's list, from the current folder, from beside the program or from their home, and the games that
// Ivra brings itself. False, after an error line, when there is none or the player's is not right; `trouble`
// tells the player why.
bool find_game_list(GameList& games, std::string& trouble);

// Reads the settings file into the store and completes it with every known setting. Its path, or empty when
// there is none that can be used.
[[nodiscard]] std::string load_settings(Settings& settings, const RunOptions& command_line,
                                        const GameList& games);

}  // namespace ivra
