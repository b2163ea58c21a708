// Converts positions in the window to positions in the game's picture. The caller describes the window in a
// PictureGeometry.
#pragma once

#include <cstdint>
#include <functional>

#include "host/input/buttons.h"
#include "host/input/pointing/aim.h"

namespace ivra {

// In pixels. Areas are relative to the window's upper left corner.
struct PictureGeometry {
    struct Area {
        double x = 0, y = 0, width = 0, height = 0;
    };
    double window_width = 0, window_height = 0;
    Area picture = {};      // the picture in the window, with its added columns
    uint32_t widen = 0;     // columns added on each side of the game's 640-column picture
    Area display = {};      // the display that the window is on
    bool is_active = true;  // the window has the keyboard focus
    // If set, this replaces `display`. It may have to wait for the X server, so it is only called while
    // somebody aims.
    std::function<Area()> find_display = {};

    Area display_area() const { return find_display ? find_display() : display; }
};

// Converts a position in the window to a position in the game's own picture, without the added columns.
Aim aim_at(const PictureGeometry& shown, double x, double y, const Buttons& buttons);

}  // namespace ivra
