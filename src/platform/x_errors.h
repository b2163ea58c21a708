// What the X server objects to. Xlib ends the program for any of it.
#pragma once

namespace ivra {

// SDL asks where the window manager's frames are, and those may just have gone. From here on the program
// outlives that.
void outlive_lost_windows();

}  // namespace ivra
