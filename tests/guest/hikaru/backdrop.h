// What is far away, all around the eye. It is drawn first, so that everything else covers it.
#pragma once

#include "gpu.h"

// `upside_down`: for the reflection in the water, which is placed by a matrix that turns it over.
void write_sky(bool upside_down);
void write_hills(bool upside_down);
