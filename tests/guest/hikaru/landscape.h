// What the slave writes into its lists: the banks with their trees, and the water between them.
#pragma once

#include "river.h"

void write_banks(const RiverView* view, bool mirrored);  // mirrored: as the water reflects them
void write_water(const RiverView* view);
