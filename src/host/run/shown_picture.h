// What the players point at, as the screen shows it now.
#pragma once

#include "host/input/pointing/picture_geometry.h"
#include "host/screen/display.h"

namespace ivra {

PictureGeometry shown_picture(const Display& display);

}  // namespace ivra
