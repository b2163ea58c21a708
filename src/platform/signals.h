// Handles the signals that would end the program.
#pragma once

namespace ivra {

// After this call, a closed pipe no longer ends the program. If the program's terminal is closed, end_asked()
// becomes true, so that the program can save its data before it ends.
void take_signals();

// True if the program should end. Treat this as if the player had closed the window, so that the game's
// memories are saved.
bool end_asked();

// After this call, signals such as SIGTERM end the program at once. Child processes started after this call
// end with the program. Call this when everything is saved, before showing a last message to the player.
void end_at_once_when_asked();

}  // namespace ivra
