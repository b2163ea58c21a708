// What frames the desktop's windows, and places them.
#pragma once

namespace ivra {

// Where it does not, a window has to cover the display by itself.
bool window_manager_fills_displays(void* x_display);  // null: the desktop has none, and does

}  // namespace ivra
