// The 2D layer: plain pixels in the framebuffer, which are shown even if the graphics chips draw nothing.
#pragma once

#include "board.h"

typedef uint16_t Pixel;  // red in bits 0 to 4, then green, then blue; bit 15 makes the pixel opaque
static inline Pixel pixel_of(int red, int green, int blue) {  // each colour from 0 to 255
    return (Pixel)(0x8000 | red >> 3 | green >> 3 << 5 | blue >> 3 << 10);
}

void show_layer(bool on);
void fill_layer(int x, int y, int width, int height, Pixel colour);
// Writes text on a plain background with the colour `ground`. Letters are 14 pixels high.
void write_layer(int x, int y, const char* text, Pixel colour, Pixel ground);
