// Writes the slave's lists. They draw the river, and its banks with hills and trees.
#pragma once

#include "river.h"

void write_banks(const RiverView* view, bool mirrored);  // `mirrored` is true for the reflection in the water
void write_water(const RiverView* view);
