// The sky and the distant hills. They are drawn first, so that everything else covers them.
#pragma once

#include "gpu.h"

// Pass true for the reflection in the water. Its matrix mirrors everything, so the polygons would otherwise
// face away from the eye.
void write_sky(bool upside_down);
void write_hills(bool upside_down);
