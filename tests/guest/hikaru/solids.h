// Solid things. These functions write them into the list, and use the surface that was set last.
#pragma once

#include "gpu.h"

// A ring of a round body. turn_on_lathe() takes the rings from top to bottom. With `bumps`, the body looks
// like a rock.
typedef struct {
    float radius, height;
    uint8_t red, green, blue;
} Ring;
void turn_on_lathe(const Ring* rings, int count, int sides, Point foot, float bumps);

void box(Point low, Point high);  // a box from one corner to the other, without a back

// Draws a flat picture that faces the eye, around its middle.
void draw_card(Point middle, float size, bool mirrored);
