// Finds out what the desktop's window manager can do, and where it has put a window.
#pragma once

#include <optional>

namespace ivra {

// Whether the window manager can make a window fill the display. True without an X display.
bool window_manager_fills_displays(void* x_display);

// In pixels, from the upper left corner of the desktop, which contains all displays.
struct DesktopPosition {
    int x = 0, y = 0;
};

// The upper left corner of a window's contents, without the frame around them. Empty without an X display, or
// if the X window no longer exists.
std::optional<DesktopPosition> window_position(void* x_display, unsigned long x_window);

}  // namespace ivra
