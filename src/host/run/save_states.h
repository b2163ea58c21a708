// Save states of a running game, including the pictures that the display has kept for it.
#pragma once

#include <future>
#include <string>

#include "base/worker.h"
#include "host/screen/display.h"
#include "machine/board.h"

namespace ivra {

// Writes states in the background, and logs when each is done. Saving and loading reuse one buffer, since
// allocating a new one takes longer than the copy.
class SaveStates {
public:
    SaveStates(Board& board, Display& display) : board_(board), display_(display) {}

    // Allocates the buffer in advance. Otherwise, the game would stand still longer for the first state than
    // for later ones.
    void prepare();

    // The future becomes true when the state is written, or false if that fails. An older state at `path`
    // stays until the new one is complete.
    std::future<bool> save(const std::string& path);
    void finish() { writer_.wait_idle(); }  // waits until the state is written

    // False on failure, after error lines that say why. The game then goes on as before.
    bool load(const std::string& path);

private:
    Board& board_;
    Display& display_;
    std::vector<uint8_t> memory_;  // the buffer; not to be touched while the worker is busy
    Worker writer_;
};

}  // namespace ivra
