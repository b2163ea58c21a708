// From a game's name to its chips. They are read on a thread of their own, while the window lives: it can be
// left, and shows the loading picture where it takes longer.
#pragma once

#include <string>
#include <variant>

#include "app/machine.h"
#include "host/run/game_run.h"

namespace ivra {

// Or how it ended: the player has left, or it is NotStarted after error lines that say why.
std::variant<Game, RunEnd> load_game(const Host& host, const RunOptions& options, const std::string& name);

}  // namespace ivra
