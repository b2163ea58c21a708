// Handles the signals that would end the program.
#pragma once

namespace ivra {

// From here on, the program keeps running when a pipe is closed. When its terminal is closed, end_asked()
// becomes true, so that the program can end in good order.
void take_signals();

// True if the program should end. The run then ends as if the player had closed the window, so that the
// game's memories are kept.
bool end_asked();

// From here on, a signal ends the program at once, and with it every child process that it starts from now
// on. Call this when the program only waits for the player to close a message.
void end_at_once_when_asked();

}  // namespace ivra
