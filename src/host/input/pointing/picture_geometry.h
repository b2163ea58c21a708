// Where the window shows the game's picture, to find out where players point in the picture. The caller fills
// this in, since this code has no access to the window.
#pragma once

#include <cstdint>

#include "host/input/buttons.h"
#include "host/input/pointing/aim.h"

namespace ivra {

// In pixels. Areas are relative to the window's upper left corner.
struct PictureGeometry {
    struct Area {
        double x = 0, y = 0, width = 0, height = 0;
    };
    double window_width = 0, window_height = 0;
    Area picture = {};      // including the columns that widen it
    uint32_t widen = 0;     // columns added on each side of the picture's 640
    Area display = {};      // the display that the window is on
    bool is_active = true;  // the window has the keyboard focus
};

// Converts a position in the window to one in the game's own picture.
Aim aim_at(const PictureGeometry& shown, double x, double y, const Buttons& buttons);

}  // namespace ivra
