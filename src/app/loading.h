// Loads a game's chips on a thread of their own. If that takes longer than a moment, the player sees the
// loading picture, and can leave.
#pragma once

#include <string>
#include <variant>

#include "app/machine.h"
#include "host/run/game_run.h"

namespace ivra {

// Returns the loaded game. If the player left while it was loading, returns how. If it cannot be loaded,
// prints error lines and returns NotStarted.
std::variant<Game, RunEnd> load_game(const Host& host, const RunOptions& options, const std::string& name);

}  // namespace ivra
