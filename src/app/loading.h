// Loads a game's chips on a separate thread. If this takes more than a moment, the player sees the loading
// picture and can leave.
#pragma once

#include <string>
#include <variant>

#include "app/machine.h"
#include "host/run/game_run.h"

namespace ivra {

// Returns the game, or a RunEnd if the player left before it was loaded. Prints error lines and returns
// NotStarted if the game cannot be loaded.
std::variant<Game, RunEnd> load_game(const Host& host, const RunOptions& options, const std::string& name);

}  // namespace ivra
