// What the system asks of the program while it runs.
#pragma once

namespace ivra {

// From here on the program outlives a closed pipe, and a closed terminal asks it to end instead of ending it.
void take_signals();

// Whether it was asked to end. A run then closes as for a closed window, so that a game's memories are kept.
bool end_asked();

// From here on it ends at once when it is asked to, and every child that it still starts ends with it. For
// when it does nothing any more but wait for the player.
void end_when_asked();

}  // namespace ivra
