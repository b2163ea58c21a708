// Writes solid bodies into the list. The bodies get the surface that was set last.
#pragma once

#include "gpu.h"

typedef struct {
    float radius, height;
    uint8_t red, green, blue;
} Ring;
// Makes a solid, such as a post, from rings, listed from top to bottom. With `bumps`, it looks like a rock.
void turn_on_lathe(const Ring* rings, int count, int sides, Point foot, float bumps);

void box(Point low, Point high);  // a box between two opposite corners, without a back

// Draws the current texture as a flat square that faces the eye. `middle` is the centre of the square.
void draw_card(Point middle, float size, bool mirrored);
