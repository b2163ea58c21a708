// The things in the game's pictures, from the boat to the sky. Each shape is written once, as a list for the
// graphics chips.
#pragma once

#include "gpu.h"

typedef enum {
    Lantern,
    GoldLantern,
    Boat,
    Oar,
    Rock,
    Gate,
    Sky,
    Hills,
    SkyInWater,
    HillsInWater,
    Shapes
} Shape;
void make_shapes(void);
void draw(Shape shape);  // draws the shape at the place that was last set with place()
