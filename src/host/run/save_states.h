// Save states of a running game, with the pictures that the screen holds of it.
#pragma once

#include <future>
#include <string>

#include "base/worker.h"
#include "host/screen/display.h"
#include "machine/board.h"

namespace ivra {

// Writes states while the game goes on, and tells in the log when they are there. Both ways use memory that
// is kept, since new memory costs more time than the copy.
class SaveStates {
public:
    SaveStates(Board& board, Display& display) : board_(board), display_(display) {}

    // Makes room, so that the first state holds up the game no more than others.
    void prepare();

    // An older state of that name stays until the new one is whole, or when it cannot be written.
    // Tells, once that is done, whether it was.
    std::future<bool> save(const std::string& path);
    void finish() { writer_.wait_idle(); }  // what is being written

    // False, after error lines that say why, when it could not be done. The game then goes on as before.
    bool load(const std::string& path);

private:
    Board& board_;
    Display& display_;
    std::vector<uint8_t> memory_;  // the worker's while it is busy
    Worker writer_;
};

}  // namespace ivra
