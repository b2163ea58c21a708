/*
 * Computes each texture in command RAM, adds smaller copies behind it, and lets the graphics chips
 * copy the whole chain into texture memory. The same buffer serves one texture after another, so
 * each transfer must end before the next texture is drawn. Drawing a surface later takes position,
 * size and format from the same table as the transfer, which keeps the two in agreement. The first
 * texels of one pattern can be computed again to find out whether texture memory still holds them.
 */
#include "textures.h"

#include "letters.h"
#include "numbers.h"
#include "texels.h"

#define TRANSFER_TABLE 0x1500000Cu
#define TRANSFER_COUNT 0x15000010u
#define TRANSFER_START 0x15000014u
enum { TablePlace = 0x100000, TexelsPlace = 0x100100 };  // in command RAM

enum { LettersWide = LetterTextureSide / LetterCellWidth, AllLetters = 80 };

// --- Positions of the textures in texture memory. The lower right quarter of this memory stays free for
// smaller copies of the textures.

static const struct {
    // In texels. Both must be multiples of 16, because slot() counts in steps of 16.
    uint16_t x, y;
    uint16_t width, height;  // 16 times a power of 2
    Texel (*texel)(float x, float y);
    bool repeats;
} textures[Textures] = {
    [LetterTexture] = {0, 0, LetterTextureSide, LetterTextureSide, 0, false},
    [Grain] = {512, 0, 128, 128, grain_texel, true},
    [Ripples] = {640, 0, 128, 128, ripples_texel, true},
    [Tree] = {768, 0, 64, 128, tree_texel, false},
    [Paper] = {832, 0, 64, 64, paper_texel, true},
    [Moon] = {896, 0, 64, 64, moon_texel, false},
    [Glow] = {960, 0, 64, 64, glow_texel, false},
};

TextureSize texture_size;

enum { SetFilter = 0x0C1, SetFormat = 0x2C1, SetSlot = 0x4C1 };  // commands of a list
enum { SmoothBetweenSizes = 3, LightAndOpacity = 4, TimesColour = 2 };

// Gives the power of 2 by which 16 must be multiplied to reach `size`: 0 for 16, 2 for 64, 3 for
// 128 and 5 for 512.
static uint32_t exponent(int size) {
    uint32_t power = 0;
    while (16 << power < size) ++power;
    return power;
}

// Packs the position into two bytes, x in the lower one. Grain is at (512, 0), which gives 0x80 +
// 32 = 0xA0 and 0xC0, so its slot is 0xC0A0.
static uint32_t slot(Texture t) {
    return (0x80u + textures[t].x / 16u) | (0xC0u + textures[t].y / 16u) << 8;
}

// Adds three commands to the current list, each with its number in the lower half and its value in
// the upper half. Tree is 64 by 128, so its size is 2 | 3 << 3 = 26. `texture_size` changes at the
// same time, so it describes the texture of the vertices that follow.
void texture(Texture t) {
    const uint32_t size = exponent(textures[t].width) | exponent(textures[t].height) << 3;
    const uint32_t repeats = textures[t].repeats ? 3 : 0;
    word(SetFilter | SmoothBetweenSizes << 16);
    word(SetFormat | size << 16 | repeats << 22 | LightAndOpacity << 26 | (uint32_t)TimesColour << 29);
    word(SetSlot | slot(t) << 16);
    texture_size = (TextureSize){textures[t].width, textures[t].height};
}

// --- Letters, with a dark outline that keeps them readable on any background

TexturePlace letter_place(char letter) {
    // There are 512 / 40 = 12 cells in a row. 'A' is number 33, in column 9 of row 2, so its
    // corner is at texel (360, 112). Only the 80 characters from the space to 'o' have a cell.
    const int number = letter - ' ';
    return (TexturePlace){(float)(number % LettersWide * LetterCellWidth) / LetterTextureSide,
                          (float)(number / LettersWide * LetterCellHeight) / LetterTextureSide};
}

static void draw_letters(volatile uint16_t* texels) {
    static uint8_t inside[LetterCellHeight * LetterCellWidth], edge[LetterCellHeight * LetterCellWidth];
    LetterSize size = {.unit = LetterUnit, .left = LetterMargin, .top = LetterMargin};
    for (int number = 0; number < AllLetters; ++number) {
        // The arrays are static and still hold the previous letter.
        for (int i = 0; i < LetterCellWidth * LetterCellHeight; ++i) inside[i] = edge[i] = 0;
        size.half_width = 2.3f;
        draw_letter(inside, LetterCellWidth, LetterCellHeight, (char)(number + ' '), &size);
        size.half_width = 3.8f;
        draw_letter(edge, LetterCellWidth, LetterCellHeight, (char)(number + ' '), &size);
        const int left = number % LettersWide * LetterCellWidth,
                  top = number / LettersWide * LetterCellHeight;
        for (int y = 0; y < LetterCellHeight; ++y) {
            for (int x = 0; x < LetterCellWidth; ++x) {
                // The thin strokes give the brightness, and the wider ones only add opacity. Where
                // only the wide stroke is full, the texel is black with opacity 255 * 5 / 8 = 159,
                // which forms the outline.
                const int pixel = y * LetterCellWidth + x,
                          opacity = larger(inside[pixel], edge[pixel] * 5 / 8);
                texels[(top + y) * LetterTextureSide + left + x] = (uint16_t)(inside[pixel] | opacity << 8);
            }
        }
    }
}

// --- Copying textures into texture memory. The graphics chips copy one texture per video line.

// Makes a copy that is half as wide and high.
static void shrink(const volatile uint16_t* from, int width, int height, volatile uint16_t* to) {
    // Each new texel is the average of a square of four. Brightness and opacity are summed apart,
    // so that neither carries into the other: opacities 255, 255, 0 and 0 give 510 / 4 = 127.
    for (int y = 0; y < height / 2; ++y) {
        for (int x = 0; x < width / 2; ++x) {
            const volatile uint16_t* const corner = &from[2 * y * width + 2 * x];
            const int texels[4] = {corner[0], corner[1], corner[width], corner[width + 1]};
            int light = 0, opacity = 0;
            for (int i = 0; i < 4; ++i) {
                light += texels[i] & 255;
                opacity += texels[i] >> 8;
            }
            to[y * (width / 2) + x] = (uint16_t)(light / 4 | opacity / 4 << 8);
        }
    }
}

// Describes one copy in a table entry: source, number of bytes, then destination with size and
// format. The table is complete before the start bit is set. Waiting for that bit to clear keeps
// make_textures() from overwriting texels that are still being read.
static void transfer(Texture t, uint32_t bytes) {
    const uint32_t size = exponent(textures[t].width) | exponent(textures[t].height) << 3;
    const uint32_t entry[4] = {GPU_COMMAND_RAM | TexelsPlace, bytes,
                               slot(t) | size << 16 | LightAndOpacity << 26, 0};
    for (uint32_t i = 0; i < 4; ++i) WORD(COMMAND_RAM + TablePlace + i * 4) = entry[i];
    WORD(TRANSFER_TABLE) = GPU_COMMAND_RAM | TablePlace;
    WORD(TRANSFER_COUNT) = 1;
    WORD(TRANSFER_START) = 1;
    while (WORD(TRANSFER_START) & 1) continue;
}

static void draw_texels(Texture t, volatile uint16_t* to) {
    const int width = textures[t].width, height = textures[t].height;
    const int count = TESTED(width * height);
    for (int i = 0; i < count; ++i) {
        // Samples the centre of each texel, so x and y stay strictly between 0 and 1.
        const float x = (float)(i % width) + 0.5f, y = (float)(i / width) + 0.5f;
        const Texel texel = textures[t].texel(x / (float)width, y / (float)height);
        // A brightness above 255 would spill into the byte of the opacity.
        to[i] = (uint16_t)(clamp_int(texel.light, 0, 255) | clamp_int(texel.opacity, 0, 255) << 8);
    }
}

void make_textures(void) {
    volatile uint16_t* const first = &HALF(COMMAND_RAM + TexelsPlace);
    for (Texture t = 0; t < Textures; ++t) {
        if (t == LetterTexture)
            draw_letters(first);
        else
            draw_texels(t, first);

        int width = textures[t].width, height = textures[t].height;
        volatile uint16_t *smallest = first, *end = first + width * height;
        // Each copy is made from the one before it and is placed right behind it. A texture of 128
        // by 128 gets copies from 64 by 64 down to 2 by 2, 21844 texels in all. The pairs may only
        // be swapped after this loop, because shrink() expects the texels in their natural order.
        for (; width > 2 && height > 2; width /= 2, height /= 2) {
            shrink(smallest, width, height, end);
            smallest = end;
            end += width / 2 * (height / 2);
        }
        // The graphics chips expect the left texel of each pair in the upper half of the word.
        for (volatile uint16_t* pair = first; pair < end; pair += 2) {
            const uint16_t left = pair[0];
            pair[0] = pair[1];
            pair[1] = left;
        }
        transfer(t, (uint32_t)(end - first) * 2);
    }
}

// Compares the first 16 texels of Grain's top row with newly computed ones. A row of texture
// memory has 4096 bytes, so Grain starts at byte 1024 of row 0. The texels are read here in
// natural order, without the swapped pairs of command RAM. Area 3 still shows texture memory
// afterwards.
bool textures_are_there(void) {
    enum { Row = 4096 };
    BYTE(BANK_OF_AREA_03) = BankTextureRam;
    bool same = true;
    for (int i = 0; i < 16; ++i) {
        const Texel made = grain_texel(((float)i + 0.5f) / 128, 0.5f / 128);
        const uint32_t place = textures[Grain].y * Row + (uint32_t)(textures[Grain].x + i) * 2;
        same &= HALF(AREA_03 + place) == (clamp_int(made.light, 0, 255) | made.opacity << 8);
    }
    return same;
}
