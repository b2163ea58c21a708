// The textures, which are computed when the game starts. Each texel has a brightness and an opacity. Its
// colour comes from the surface.
#pragma once

#include "gpu.h"

// The size of the texture that was last chosen, in texels.
typedef struct {
    float width, height;
} TextureSize;
extern TextureSize texture_size;

// The layout of the texture with the letters, in texels. LetterUnit is a sixth of a letter's height. Each
// letter has a margin, so that smoothing does not mix it with its neighbours.
enum {
    LetterTextureSide = 512,
    LetterCellWidth = 40,
    LetterCellHeight = 56,
    LetterUnit = 6,
    LetterMargin = 8
};
typedef struct {
    float u, v;
} TexturePlace;
// The upper left corner of a letter's cell, as fractions of the texture's size.
TexturePlace letter_place(char letter);

bool textures_are_there(void);  // true if texture memory still has the textures
