// Finds out what the desktop's window manager can do.
#pragma once

namespace ivra {

// Whether the window manager can make a window fill the display. True without an X display.
bool window_manager_fills_displays(void* x_display);

}  // namespace ivra
