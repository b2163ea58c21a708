// From a game's name to its end: files, cabinet, machine, kept memories, run.
#pragma once

#include <string>

#include "app/kept_memories.h"
#include "base/settings.h"
#include "host/input/gamepad_system.h"
#include "host/input/keyboard.h"
#include "host/run/game_run.h"
#include "host/screen/display.h"
#include "library/game.h"
#include "library/game_list.h"
#include "options/run_options.h"

namespace ivra {

// What every game is played with.
struct Host {
    const GameList& games;
    Settings& settings;
    const std::string settings_file;  // empty: changed settings last until the program ends
    Display& display;
    Keyboard& keyboard;
    GamepadSystem& gamepads;
};

// NotStarted comes after error lines that say why.
RunEnd run_game(const Host& host, const RunOptions& options, const std::string& name);

// --- A launch for each kind of machine, and what they share

RunEnd run_hikaru(const Host& host, const RunOptions& options, const Game& game);
RunEnd run_gaelco3d(const Host& host, const RunOptions& options, const Game& game);

// Its picture is attached to the display.
RunEnd run_board(const Host& host, const RunOptions& options, const Game& game, Board& board,
                 KeptMemories& kept);

}  // namespace ivra
