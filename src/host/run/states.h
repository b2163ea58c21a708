// Save states of a running game, with the pictures that the screen holds of it.
#pragma once

#include <string>

#include "base/worker.h"
#include "host/screen/display.h"
#include "machine/board.h"

namespace ivra {

// False, after error lines that say why, when it could not be done. The game then goes on as before.
bool load_state(Board& board, Display& display, const std::string& path);

// Writes states while the game goes on, and tells in the log when they are there.
class StateSaver {
public:
    // An older state of that name stays until the new one is whole, or when it cannot be written.
    void save(Board& board, Display& display, const std::string& path);
    void finish() { writer_.wait_idle(); }  // what is being written

private:
    Worker writer_;
};

}  // namespace ivra
