// What stands and floats on the river, written once as lists for the graphics chips.
#pragma once

#include "gpu.h"

typedef enum { Lantern, GoldLantern, Boat, Rock, Gate, Hills, Sky, HillsInWater, SkyInWater, Shapes } Shape;
void make_shapes(void);
void draw(Shape shape);  // at the place that was set; what the water shows at one that turns it over

// A picture that always faces the eye, from its middle.
void draw_card(Point middle, float width, float height);
