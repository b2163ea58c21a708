// Text and plain areas over the 3D picture, in pixels from its upper left corner.
#pragma once

#include "gpu.h"

void begin_writing(void);  // call this when the 3D picture is complete
void fade(float opacity);  // sets the opacity of everything that is written from now on, 0 to 1

typedef enum { Left, Centre, Right } Side;
// Writes text in the current colour. `height` is the height of the letters. `side` says which part of the
// text is at `x`.
void write_text(float x, float y, float height, Side side, const char* text);
void write_number(float x, float y, float height, Side side, uint32_t number);
void fill_area(float x, float y, float width, float height);
void light_area(float x, float y, float size);  // adds a round glow with its centre at (x, y)
