// Draws text, rectangles and glows over the 3D picture. Positions and sizes are in pixels. (0, 0) is the
// upper left corner.
#pragma once

#include "gpu.h"

void begin_writing(void);  // call this when the 3D picture is complete
void fade(float opacity);  // sets the opacity, from 0 to 1, of everything that is drawn after this call

typedef enum { Left, Centre, Right } Side;
// Writes text in the current colour. `height` is the height of the letters. `x` is the left end, the centre
// or the right end of the text, depending on `side`.
void write_text(float x, float y, float height, Side side, const char* text);
void write_number(float x, float y, float height, Side side, uint32_t number);
void fill_area(float x, float y, float width, float height);
void light_area(float x, float y, float size);  // adds a round glow with its centre at (x, y)
