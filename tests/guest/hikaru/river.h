// The river and its banks. The slave writes their command lists anew for every picture. At the same time, the
// master does everything else.
#pragma once

#include "gpu.h"

enum { RiverHalfWidth = 8 };
float river_middle(float way);  // x of the river's middle at the distance `way` down the river

// --- For the master
typedef struct {
    float way;   // how far down the river the boat is; the boat itself is always at z = 0
    float time;  // in seconds
} RiverView;
void ask_for_river(const RiverView* view);
typedef struct {
    ListAddress banks, mirrored_banks, water;
} River;
bool river_is_ready(void);
River wait_for_river(void);

// --- For the slave
_Noreturn void draw_rivers(void);
