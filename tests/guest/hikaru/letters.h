// Letters made of strokes, so that they can be drawn at any size.
#pragma once

#include <stdint.h>

// Writes how much of each pixel a letter covers, 0 to 255. The letter is 6 units high, and its upper left
// corner lies at (left, top) of the picture. Sizes are in pixels.
typedef struct {
    float unit;        // a sixth of the letter's height
    float half_width;  // half the width of the strokes
    float left, top;
} LetterSize;
void draw_letter(uint8_t* pixels, int width, int height, char letter, const LetterSize* size);

float letter_width(char letter);  // in units, without the space around it
