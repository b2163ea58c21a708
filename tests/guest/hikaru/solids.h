// Writes solid bodies into the list. The bodies get the surface that was set last.
#pragma once

#include "gpu.h"

// turn_on_lathe() makes a solid from rings of different sizes, such as a post or a lantern. Pass the rings
// from top to bottom. With `bumps`, the solid looks like a rock.
typedef struct {
    float radius, height;
    uint8_t red, green, blue;
} Ring;
void turn_on_lathe(const Ring* rings, int count, int sides, Point foot, float bumps);

void box(Point low, Point high);  // a box between two opposite corners, without a back

// Draws the current texture as a flat square that faces the eye. `middle` is the centre of the square.
void draw_card(Point middle, float size, bool mirrored);
