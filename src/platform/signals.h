// Handles the signals that would end the program.
#pragma once

namespace ivra {

// After this call, the program keeps running if a pipe or its terminal is closed. A closed terminal makes
// end_asked() true instead, so that the program can save its data before it ends.
void take_signals();

// True if the program should end. Treat this as if the player had closed the window, so that the game's
// memories are saved.
bool end_asked();

// After this call, a signal ends the program at once, together with all child processes that it starts later.
// Call this when the program only waits for the player to close a message.
void end_at_once_when_asked();

}  // namespace ivra
