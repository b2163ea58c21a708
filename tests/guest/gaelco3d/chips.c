// Writes some of the game's chips into a folder: textures, their mask, models and the sound board's ROM.
//
//     make-chips SOUND_PAGE FOLDER
//
// SOUND_PAGE is a file with the program for the sound board's ROM.
#include <math.h>
#include <stdbool.h>
#include <stdio.h>
#include <stdlib.h>
#include <string.h>

#include "../hikaru/letters.h"
#include "../hikaru/numbers.h"
#include "../hikaru/texels.h"
#include "drawing.h"

// main sets this before the first chip is written, and write_chip puts it in front of each chip's
// name.
static const char* folder;

// A folder that doesn't exist, a short write or a failed close ends the program with status 1. The
// close is checked as well, because buffered bytes may reach the disk only then.
static void write_chip(const char* name, const void* bytes, size_t size) {
    char path[4096];
    snprintf(path, sizeof path, "%s/%s", folder, name);
    FILE* const file = fopen(path, "wb");
    if (!file || fwrite(bytes, 1, size, file) != size || fclose(file) != 0) {
        perror(path);
        exit(1);
    }
}

// --- Textures: shades, and a mask of the transparent texels

enum { Columns = 1024, Rows = 2 * FirstTextureRow + TextureSide };
// A shade and the entry of `hidden` at the same position describe one texel. `hidden` starts out
// false, so a texel that nothing paints is opaque.
static uint8_t sheet[Rows][Columns];
static bool hidden[Rows][Columns];

// Draws each letter twice. The wide stroke decides which texels are visible, and the narrow one
// gives their shade, so a light letter gets a dark rim. The letters stand side by side, beginning
// with the space, and write_letter in drawing.c relies on this order when it computes a column.
static void draw_letters(void) {
    for (int letter = 0; letter < Letters; ++letter) {
        uint8_t edge[LetterWidth * LetterHeight] = {0}, face[LetterWidth * LetterHeight] = {0};
        const char code = (char)(' ' + letter);
        const float unit = 1.75f, left = (LetterWidth - letter_width(code) * unit) / 2;
        LetterSize size = {.left = left, .top = 2.5f, .unit = unit, .half_width = 1.7f};
        draw_letter(edge, LetterWidth, LetterHeight, code, &size);
        size.half_width = 0.7f;
        draw_letter(face, LetterWidth, LetterHeight, code, &size);
        for (int y = 0; y < LetterHeight; ++y) {
            for (int x = 0; x < LetterWidth; ++x) {
                const int place = y * LetterWidth + x;
                sheet[y][letter * LetterWidth + x] = face[place];
                hidden[y][letter * LetterWidth + x] = edge[place] < 128;
            }
        }
    }
    // main fills the sheet with shade 128, so the row just below the letters would otherwise be
    // opaque grey. Hiding it keeps that grey from showing at a letter's lower edge.
    memset(hidden[LetterHeight], true, sizeof hidden[LetterHeight]);
}

// x and y go from 0 to 1.
static Texel texel(Texture texture, float x, float y) {
    switch (texture) {
        case Road: {
            const bool line = absolute(x - 0.5f) > 0.46f || (absolute(x - 0.5f) < 0.015f && y < 0.5f);
            return (Texel){line ? 250 : grain_texel(x, y).light / 2, 255};
        }
        case Grass: return grain_texel(x, y);
        case Sky: return (Texel){(int)(255 * y), 255};
        case Tree: return tree_texel(x, y);
        case Fence: {
            // `post` is the position within one of four equal parts, and its first 0.3 is solid.
            // The two rails lie around y = 0.23 and y = 0.67, each 0.14 thick. At x = 0.3, x * 4
            // is 1.2, so `post` is 0.2 and the texel is opaque at any y.
            const float post = x * 4 - (float)(int)(x * 4), rail = absolute(absolute(y - 0.45f) - 0.22f);
            return (Texel){(int)(120 + 100 * post), post < 0.3f || rail < 0.07f ? 255 : 0};
        }
        case Planks: {
            // Eight planks lie one above the other. The first 8 percent of each is a dark gap.
            const float plank = y * 8 - (float)(int)(y * 8);
            return (Texel){(int)(plank < 0.08f ? 40 : 130 + grain_texel(x, y).light / 3), 255};
        }
        default: return (Texel){(int)(160 + 60 * x + 35 * y), 255};
    }
}

// Paints each texture together with a margin around it, so that a sample slightly beyond an edge
// doesn't pick up the neighbouring texture.
static void draw_textures(void) {
    for (int texture = 0; texture < Textures; ++texture) {
        const bool repeats = texture == Grass || texture == Road;
        for (int row = -TextureMargin; row < TextureSide + TextureMargin; ++row) {
            for (int column = -TextureMargin; column < TextureSide + TextureMargin; ++column) {
                const int last = TextureSide - 1;
                // Grass and road continue with the opposite edge, since their pieces are laid side
                // by side; the others repeat their own edge texel. The mask works only if
                // TextureSide is a power of two: column -1 then becomes the last column.
                const int x = repeats ? column & last : clamp_int(column, 0, last);
                const int y = repeats ? row & last : clamp_int(row, 0, last);
                const Texel found =
                    texel(texture, ((float)x + 0.5f) / TextureSide, ((float)y + 0.5f) / TextureSide);
                const int at_row = texture_row() + row, at_column = texture_column(texture) + column;
                sheet[at_row][at_column] = (uint8_t)clamp_int(found.light, 0, 255);
                hidden[at_row][at_column] = found.opacity < 128;
            }
        }
    }
}

// Divides the textures among four chips. Each chip gets one texel of every square of 2 x 2 texels.
static void write_textures(void) {
    // A row takes 2048 bytes in a chip, but half of the sheet's 1024 columns fill only the first
    // 512. The rest stays 0.
    enum { ChipRow = 2048 };
    static uint8_t chips[4][Rows / 2 * ChipRow];
    static uint8_t mask[Rows * Columns / 8];
    for (int row = 0; row < Rows; ++row) {
        for (int column = 0; column < Columns; ++column) {
            // Odd columns go to chips 0 and 1, even columns to chips 2 and 3, and the row's lowest
            // bit picks one of the pair. The texel at row 5, column 6 goes to chip 3, at 2 * 2048
            // + 3 = 4099.
            const int chip = (column % 2 ? 0 : 2) + row % 2;
            chips[chip][row / 2 * ChipRow + column / 2] = sheet[row][column];
            // The mask has one bit for each texel, lowest bit first, and a 1 hides the texel. Row
            // 1, column 10 is bit 2 of byte 129.
            if (hidden[row][column]) mask[(row * Columns + column) / 8] |= (uint8_t)(1 << column % 8);
        }
    }
    for (int chip = 0; chip < 4; ++chip) {
        const char name[] = {'t', 'e', 'x', 't', 'u', 'r', 'e', (char)('0' + chip), 0};
        write_chip(name, chips[chip], sizeof chips[chip]);
    }
    write_chip("texmask", mask, sizeof mask);
}

// --- Models: lists for the geometry processor. y points up, and z points away from the eye.

#define PIECE(colours, texture, ...)                 \
    Piece, colours, FirstTextureRow + TextureMargin, \
        TextureMargin + (texture) * (TextureSide + 2 * TextureMargin), TextureSide, TextureSide, __VA_ARGS__
// A box without a bottom. The middle of its base is at (x, y, z). It is 2 * side wide and 2 * length long.
#define BOX(colours, texture, x, y, z, side, height, length)                                              \
    PIECE(colours, texture, (x) - (side), (y) + (height), (z) - (length), 2 * (side), 0, 0, 0, -(height), \
          0),                                                                                             \
        PIECE(colours, texture, (x) - (side), (y) + (height), (z) + (length), 2 * (side), 0, 0, 0,        \
              -(height), 0),                                                                              \
        PIECE(colours, texture, (x) - (side), (y) + (height), (z) - (length), 0, 0, 2 * (length), 0,      \
              -(height), 0),                                                                              \
        PIECE(colours, texture, (x) + (side), (y) + (height), (z) - (length), 0, 0, 2 * (length), 0,      \
              -(height), 0),                                                                              \
        PIECE(colours, texture, (x) - (side), (y) + (height), (z) + (length), 2 * (side), 0, 0, 0, 0,     \
              -2 * (length))
// A car with its shadow.
#define CAR(colours)                                                                                   \
    {                                                                                                  \
        PIECE(SeeThrough | InFront, Plain, -90, 4, 150, 180, 0, 0, 0, 0, -300),                        \
            BOX(DarkColours, Plain, 0, 5, 0, 62, 14, 110), BOX(colours, Plain, 0, 19, 0, 66, 34, 120), \
            BOX(DarkColours, Plain, 0, 53, -20, 50, 30, 60), End                                       \
    }

// model() in drawing.c finds a model at its number times ModelWords, so each one must start at
// that place, however short it is. A piece takes 15 words. A car has 16 pieces and an End, which
// makes 241 of the 512 words.
static const int16_t models[Models][ModelWords] = {
    [TreeModel] = {PIECE(TreeColours, Tree, -160, 420, 0, 320, 0, 0, 0, -420, 0),
                   PIECE(TreeColours, Tree, 0, 420, -160, 0, 0, 320, 0, -420, 0), End},
    [GateModel] = {BOX(WoodColours, Planks, -560, 0, 0, 30, 420, 30),
                   BOX(WoodColours, Planks, 560, 0, 0, 30, 420, 30),
                   PIECE(RedColours, Planks, -590, 420, -30, 1180, 0, 0, 0, -100, 0), End},
    [CarModel] = CAR(RedColours),
    [OtherCarModel] = CAR(BlueColours),
    [FenceModel] = {PIECE(WhiteColours, Fence, 0, 90, 0, 0, 0, 512, 0, -90, 0), End},
};

static void write_models(void) {
    static int32_t words[Models * ModelWords];
    // Each 16-bit word becomes a 32-bit one and keeps its sign, so -160 is stored as 0xFFFFFF60.
    for (int i = 0; i < Models * ModelWords; ++i) words[i] = models[i / ModelWords][i % ModelWords];
    write_chip("tms", words, sizeof words);
}

// --- The sound board's ROM. The program is in every second byte, and a wave follows it.

static void write_sound(const char* page) {
    enum { WavePlace = 0x4000, WaveLength = 256 };
    static uint8_t rom[WavePlace + 2 * WaveLength];
    FILE* const file = fopen(page, "rb");
    if (!file) {
        perror(page);
        exit(1);
    }
    int byte;
    // `byte` is an int so that EOF differs from the byte 0xFF. The program goes to even addresses
    // below 0x4000, which leaves room for 8192 bytes; reading stops there. The odd bytes stay 0.
    for (size_t i = 0; (byte = fgetc(file)) != EOF && i < WavePlace; i += 2) rom[i] = (uint8_t)byte;
    fclose(file);
    for (int i = 0; i < WaveLength; ++i) {
        // One full period of a sine in 256 samples, so it can be repeated without a jump. Sample
        // 64 is the peak, 24000, and lies at 0x4080.
        const int16_t sample = (int16_t)lround(24000 * sin(2 * M_PI * i / WaveLength));
        memcpy(&rom[WavePlace + 2 * i], &sample, sizeof sample);
    }
    write_chip("adsp", rom, sizeof rom);
}

int main(int count, char** arguments) {
    if (count != 3) return 1;
    folder = arguments[2];
    // The sheet must be filled before anything is drawn, and both drawing functions must run
    // before write_textures copies the result.
    memset(sheet, 128, sizeof sheet);
    draw_letters();
    draw_textures();
    write_textures();
    write_models();
    write_sound(arguments[1]);
    return 0;
}
