// Saves and loads the state of a running game, including the pictures that the display keeps for it.
#pragma once

#include <future>
#include <string>

#include "base/worker.h"
#include "host/screen/display.h"
#include "machine/board.h"

namespace ivra {

// Writes states to disk in the background. Saving and loading share one buffer, because allocating a new
// buffer takes longer than copying the state.
class SaveStates {
public:
    SaveStates(Board& board, Display& display) : board_(board), display_(display) {}

    // Allocates the buffer in advance. Otherwise, the first save would interrupt the game for longer than
    // later saves.
    void prepare();

    // The future becomes true when the file has been written, or false if that fails. An older file at `path`
    // is only replaced when the new file is complete.
    std::future<bool> save(const std::string& path);
    void finish() { writer_.wait_idle(); }  // waits until the state is written

    // Prints error lines and returns false if the state cannot be loaded. The game then continues unchanged.
    bool load(const std::string& path);

private:
    Board& board_;
    Display& display_;
    std::vector<uint8_t> memory_;  // the shared buffer; do not use it while the worker is busy
    Worker writer_;
};

}  // namespace ivra
