// The sky and the distant hills. They are drawn first, so that everything else covers them.
#pragma once

#include "gpu.h"

// Pass true for the reflection in the water, which is drawn with a matrix that mirrors everything. With
// false, the polygons would face away from the eye, and would be invisible.
void write_sky(bool upside_down);
void write_hills(bool upside_down);
