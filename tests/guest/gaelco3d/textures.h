// The layout of the texture chips. The game and the program that creates the chips share this file.
#pragma once

#include <stdint.h>

// The letters are side by side in the first rows, in the order of their character codes, starting with the
// space.
enum { LetterWidth = 13, LetterHeight = 16, Letters = 64 };

// Apart from the letters, all textures are squares. At the edges of distant pieces, the board also shows
// texels from just outside the square. So each square has a margin that continues its pattern.
typedef enum { Road, Grass, Sky, Tree, Fence, Planks, Plain, Textures } Texture;
enum { TextureSide = 128, TextureMargin = 8, FirstTextureRow = 128 };

static inline uint16_t texture_column(Texture texture) {
    return (uint16_t)(TextureMargin + texture * (TextureSide + 2 * TextureMargin));
}
static inline uint16_t texture_row(void) {
    return FirstTextureRow + TextureMargin;
}
