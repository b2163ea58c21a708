// Save states of a running game, with the pictures that the screen holds of it.
#pragma once

#include <string>

#include "host/screen/display.h"
#include "machine/board.h"

namespace ivra {

// Both are false, after error lines that say why, when it could not be done. The game then goes on as before,
// and so does an older state of that name.
bool save_state(Board& board, Display& display, const std::string& path);
bool load_state(Board& board, Display& display, const std::string& path);

}  // namespace ivra
