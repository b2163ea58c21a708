// The textures, all computed: a texel has a brightness and an opacity, and takes its colour from the surface.
#pragma once

#include "gpu.h"

// The size of the texture that was last chosen, in texels.
typedef struct {
    float width, height;
} TextureSize;
extern TextureSize texture_size;

// Where a letter lies in the texture, as fractions of the texture's size. Each unit of a letter is
// `LetterUnit` texels. The margin keeps its neighbours out when the texture is smoothed.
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
TexturePlace letter_place(char letter);

bool textures_are_there(void);  // true if texture memory still has the textures
