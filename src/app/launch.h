// Runs a game from start to end: loads its files, sets up its cabinet and machine, loads the kept memories,
// and plays.
#pragma once

#include <string>

#include "app/kept_memories.h"
#include "app/machine.h"
#include "host/run/game_run.h"
#include "options/run_options.h"

namespace ivra {

// Prints error lines and returns NotStarted if the game cannot be started.
RunEnd run_game(const Host& host, const RunOptions& options, const std::string& name);

// Plays until the game ends. This is the last step of run_game(). The board's picture must already be
// attached to the display.
RunEnd run_board(const GameStart& start, Board& board, KeptMemories& kept);

}  // namespace ivra
