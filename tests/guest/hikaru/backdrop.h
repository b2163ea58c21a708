// The sky and the distant hills. They are drawn first, so that everything else covers them.
#pragma once

#include "gpu.h"

// `upside_down` is true for the reflection in the water. A matrix flips the reflection, so it must be written
// as mirrored strips.
void write_sky(bool upside_down);
void write_hills(bool upside_down);
