// What the geometry processor is asked to draw: a list of 16-bit words, in the shared RAM or in its own ROM.
//
//     View    the rows of the view's matrix for the directions right, up and away from the eye, in units of
//             2^-14, and the world's origin as seen from the eye
//     Piece   a parallelogram: its colours, the row and column of its first texel, how many texels it has
//             across and down, its first corner, and from there its sides across and down
//     Model   a list in the ROM, given by the number of its first word. It is drawn before the rest of this
//             list.
//     End
//
// At a distance of 400, a unit is as large as a pixel.
#pragma once

#include <stdint.h>

#include "textures.h"

enum { End, View, Piece, Model };
enum { One = 1 << 14, PictureDistance = 400 };
enum { InFront = 0x100 };  // added to a piece's colours to draw it in front of all earlier pieces

// Banks of the palette, each with 256 shades from a dark colour to a light one. A texel is a shade's number.
typedef enum {
    LetterColours,
    RoadColours,
    GrassColours,
    SkyColours,
    TreeColours,
    WoodColours,
    RedColours,
    BlueColours,
    WhiteColours,
    DarkColours,
    SeeThrough = 0x7F,  // the board draws every second pixel
} Colours;

// Models, each at a multiple of ModelWords in the ROM.
typedef enum { TreeModel, GateModel, CarModel, OtherCarModel, FenceModel, Models } ModelNumber;
enum { ModelWords = 0x200 };

#ifdef __m68k__
typedef struct {
    int16_t x, y, z;
} Vector;

void begin_list(void);
void end_list(void);  // waits until the previous list is drawn, then hands this one to the geometry processor

// Both set the view for everything that is drawn next. In a flat view, the eye looks straight at the world's
// origin from this distance. A turned view is turned about the vertical; 0x10000 is a whole turn.
void flat_view(int16_t distance);
void turned_view(uint16_t angle, Vector origin);
void piece(uint16_t colours, Texture texture, Vector corner, Vector across, Vector down);
void model(ModelNumber number);

// Both return the x of the next letter. The middle of the picture is at (0, 0).
int16_t write_text(int16_t x, int16_t y, const char* text);
int16_t write_number(int16_t x, int16_t y, uint16_t value, uint16_t base);  // with 4 digits if the base is 16

int16_t sine(uint16_t angle);  // in units of 2^-14
#endif
