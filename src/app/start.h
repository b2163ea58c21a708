// The steps from the command line to the first game.
#pragma once

#include <string>

#include "base/settings.h"
#include "library/game_list.h"
#include "options/run_options.h"

namespace ivra {

// Starts the log file. The environment or the settings can set its path. Returns the path, or an empty text
// if there is no log.
std::string start_log(const RunOptions& command_line);

// Loads the games that come with Ivra, and the player's own games list if there is one. On failure, prints an
// error line, stores the reason in `trouble` and returns false.
bool find_game_list(GameList& games, std::string& trouble);

// Reads the settings file, and adds every known setting that is missing from the file. Returns the file's
// path, or an empty text if the file cannot be used.
[[nodiscard]] std::string load_settings(Settings& settings, const RunOptions& command_line,
                                        const GameList& games);

}  // namespace ivra
