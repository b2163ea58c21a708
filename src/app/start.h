// The steps from the command line to the first game.
#pragma once

#include <string>

#include "base/settings.h"
#include "library/game_list.h"
#include "options/run_options.h"

namespace ivra {

// Starts the log where the settings or the environment want it. Returns its path, or an empty one if there is
// no log.
std::string start_log(const RunOptions& command_line);

// Loads the games that come with Ivra, and the player's own games list if there is one. On failure, prints an
// error line, stores the reason in `trouble` and returns false.
bool find_game_list(GameList& games, std::string& trouble);

// Reads the settings file into the store and completes it with every known setting. Returns its path, or an
// empty one if there is no file that can be used.
[[nodiscard]] std::string load_settings(Settings& settings, const RunOptions& command_line,
                                        const GameList& games);

}  // namespace ivra
