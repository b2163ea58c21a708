// What the system asks of the program while it runs.
#pragma once

namespace ivra {

// From here on, a closed pipe does not end the program, and a closed terminal only asks it to end.
void take_signals();

// Whether the program was asked to end. A run then ends as if its window was closed, so that the game's
// memories are kept.
bool end_asked();

// From here on the program ends at once when it is asked to, and so does every child that it starts later.
// Call this when the program has nothing left to do but wait for the player.
void end_at_once_when_asked();

}  // namespace ivra
