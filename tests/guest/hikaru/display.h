// The 2D layer: plain pixels in the framebuffer, which are shown even if the graphics chips draw nothing.
#pragma once

#include "board.h"

typedef uint16_t Pixel;  // red in the lowest 5 bits, then green and blue; the highest bit: opaque
static inline Pixel pixel_of(int red, int green, int blue) {  // 0 to 255
    return (Pixel)(0x8000 | red >> 3 | green >> 3 << 5 | blue >> 3 << 10);
}

void show_layer(bool on);
void fill_layer(int x, int y, int width, int height, Pixel colour);
// Writes on a background of one colour. Letters are 14 pixels high.
void write_layer(int x, int y, const char* text, Pixel colour, Pixel ground);
