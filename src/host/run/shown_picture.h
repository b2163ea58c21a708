// Finds the game's picture on the screen, for mice and light guns that point at it.
#pragma once

#include "host/input/pointing/picture_geometry.h"
#include "host/screen/display.h"

namespace ivra {

// `display` must exist for as long as the result is used.
PictureGeometry shown_picture(const Display& display);

}  // namespace ivra
