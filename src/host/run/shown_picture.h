// Where the game's picture is on the screen now, for players who point at it.
#pragma once

#include "host/input/pointing/picture_geometry.h"
#include "host/screen/display.h"

namespace ivra {

PictureGeometry shown_picture(const Display& display);

}  // namespace ivra
