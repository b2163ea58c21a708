// Handles the signals that would end the program.
#pragma once

namespace ivra {

// After this call, a closed pipe no longer ends the program. A closed terminal makes end_asked() true.
void take_signals();

// True if the program should end, as if the player had closed the window.
bool end_asked();

// After this call, signals such as SIGTERM end the program at once, and also child processes started from now
// on. Call this when everything is saved, before showing a last message to the player.
void end_at_once_when_asked();

}  // namespace ivra
