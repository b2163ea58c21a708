// What the system asks of the program while it runs.
#pragma once

namespace ivra {

// From here on the program outlives a closed pipe, and a closed terminal asks it to end instead of ending it.
void take_signals();

// Whether it was asked to end. A run then closes as for a closed window, so that a game's memories are kept.
bool end_asked();

}  // namespace ivra
