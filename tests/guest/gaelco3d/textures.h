// Where the pictures are in the texture chips, for the game and for the program that writes these chips.
#pragma once

#include <stdint.h>

// Letters stand side by side in the first rows, in the order of their codes from the blank on.
enum { LetterWidth = 13, LetterHeight = 16, Letters = 64 };

// The other textures are squares. At the edges of a distant piece, the board also shows texels from outside
// the square, so each texture continues into a margin on all four sides. The rows between the letters and
// these margins are empty, and so are those below the margins.
typedef enum { Road, Grass, Sky, Tree, Fence, Planks, Plain, Textures } Texture;
enum { TextureSide = 128, TextureMargin = 8, FirstTextureRow = 128 };

static inline uint16_t texture_column(Texture texture) {
    return (uint16_t)(TextureMargin + texture * (TextureSide + 2 * TextureMargin));
}
static inline uint16_t texture_row(void) {
    return FirstTextureRow + TextureMargin;
}
