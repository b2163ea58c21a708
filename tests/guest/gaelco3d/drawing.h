// The lists that the geometry processor draws. They are in the shared RAM or in the geometry processor's own
// ROM. A list consists of 16-bit words. Each command is a word, followed by its data:
//
//     View    right, up, away   vectors that point right, up and away from the eye, in units of 2^-14
//             origin            the world's origin, as seen from the eye
//     Piece   colours           draws a parallelogram in these colours
//             row, column       the position of the first texel
//             width, height     the size in texels
//             corner            the first corner of the parallelogram
//             across, down      vectors from the first corner along two sides
//     Model   position          draws the list at this position in the ROM, then continues this list
//     End                       ends the list
//
// At a distance of 400, one unit is as large as one pixel.
#pragma once

#include <stdint.h>

#include "textures.h"

enum { End, View, Piece, Model };
enum { One = 1 << 14, PictureDistance = 400 };
enum { InFront = 0x100 };  // added to a piece's colours to draw it in front of all earlier pieces

// Banks of the palette. Each bank has 256 shades, from dark to light. A texel is the number of a shade.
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
    SeeThrough = 0x7F,  // the board draws only every second pixel
} Colours;

// Models in the ROM. Each model has room for ModelWords words.
typedef enum { TreeModel, GateModel, CarModel, OtherCarModel, FenceModel, Models } ModelNumber;
enum { ModelWords = 0x200 };

#ifdef __m68k__
typedef struct {
    int16_t x, y, z;
} Vector;

void begin_list(void);
void end_list(void);  // waits until the previous list is drawn, then sends the new list

// Sets the view for all following pieces. The eye looks straight at the world's origin from this distance.
void flat_view(int16_t distance);
// Sets a view that is turned around the vertical axis. An angle of 0x10000 is a full turn. `origin` is the
// world's origin, as seen from the eye.
void turned_view(uint16_t angle, Vector origin);
void piece(uint16_t colours, Texture texture, Vector corner, Vector across, Vector down);
void model(ModelNumber number);

// These functions return the x of the next letter. The middle of the picture is at (0, 0).
int16_t write_text(int16_t x, int16_t y, const char* text);
int16_t write_number(int16_t x, int16_t y, uint16_t value, uint16_t base);  // with 4 digits if the base is 16

int16_t sine(uint16_t angle);  // in units of 2^-14
#endif
