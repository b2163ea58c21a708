// The sky and the distant hills. They are drawn first, so that everything else covers them.
#pragma once

#include "gpu.h"

// Pass true for the reflection in the water, which is drawn upside down. This reverses the polygons, so that
// the eye still sees their front sides.
void write_sky(bool upside_down);
void write_hills(bool upside_down);
