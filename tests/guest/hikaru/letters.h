// Letters made of strokes, so that they can be drawn at any size.
#pragma once

#include <stdint.h>

// The position and size of a letter, in pixels.
typedef struct {
    float unit;        // a sixth of the letter's height
    float half_width;  // half the width of the strokes
    float left, top;   // the letter's upper left corner
} LetterSize;
// Writes how much of each pixel the letter covers, 0 to 255.
void draw_letter(uint8_t* pixels, int width, int height, char letter, const LetterSize* size);

float letter_width(char letter);  // in multiples of `unit`, without the space around the letter
