#include "textures.h"

#include "letters.h"
#include "numbers.h"

#define TRANSFER_TABLE 0x1500000Cu
#define TRANSFER_COUNT 0x15000010u
#define TRANSFER_START 0x15000014u
enum { TablePlace = 0x100000, TexelsPlace = 0x100100 };  // in command RAM

enum { LettersWide = 16 };

typedef struct {
    int light, opacity;  // 0 to 255
} Texel;

// --- Noise that goes on where it began, after `period` steps

static float lattice(int x, int y, int period) {
    uint32_t hash =
        (uint32_t)(x % period) * 374761393u + (uint32_t)(y % period) * 668265263u + (uint32_t)period * 97;
    hash = (hash ^ hash >> 13) * 1274126177u;
    return (float)(hash >> 16) / 65536;
}

static float noise(float x, float y, int period) {
    const int left = (int)x, top = (int)y;
    float right = x - (float)left, down = y - (float)top;
    right *= right * (3 - 2 * right);
    down *= down * (3 - 2 * down);
    const float above = mix(lattice(left, top, period), lattice(left + 1, top, period), right);
    const float below = mix(lattice(left, top + 1, period), lattice(left + 1, top + 1, period), right);
    return mix(above, below, down);
}

// --- The texels. x and y go from 0 to 1.

static Texel grain(float x, float y) {
    const float light =
        noise(x * 8, y * 8, 8) * 0.45f + noise(x * 21, y * 21, 21) * 0.3f + noise(x * 55, y * 55, 55) * 0.25f;
    return (Texel){(int)(110 + 145 * light), 255};
}

// Crests of small waves, wider than long.
static Texel ripples(float x, float y) {
    const float wave = noise(x * 7, y * 20, 20) * 0.6f + noise(x * 11 + 5, y * 40, 40) * 0.4f;
    const float crest = (wave - 0.62f) * 5;
    return (Texel){255, (int)(255 * clamp(crest, 0, 1))};
}

// A pine: layers of boughs that hang over each other.
static Texel tree(float x, float y) {
    const float aside = absolute(x - 0.5f) * 2;
    const float layer = y * 5 - (float)(int)(y * 5);
    const float reach = y < 0.94f ? (0.12f + 0.8f * y) * (0.45f + 0.55f * layer) : 0.07f;
    const bool there = aside < reach + 0.12f * (noise(x * 16, y * 24, 64) - 0.5f) && y > 0.02f;
    return (Texel){(int)(90 + 120 * layer + 45 * noise(x * 24, y * 30, 64)), there ? 255 : 0};
}

// Paper over bent twigs, with the flame shining through.
static Texel paper(float x, float y) {
    const float twig = absolute(y * 6 - (float)(int)(y * 6) - 0.5f);
    const float flame = 1 - absolute(y - 0.6f);
    return (Texel){(int)((twig > 0.43f ? 150 : 255) * (0.55f + 0.45f * flame) - 16 * noise(x * 9, y * 9, 9)),
                   255};
}

static Texel moon(float x, float y) {
    const float away = square_root((x - 0.5f) * (x - 0.5f) + (y - 0.5f) * (y - 0.5f)) * 2;
    const float seas = noise(x * 4 + 3, y * 4 + 1, 16);
    return (Texel){(int)(255 - 70 * clamp(seas * 3 - 1.4f, 0, 1)),
                   (int)(255 * clamp((0.94f - away) * 20, 0, 1))};
}

static Texel glow(float x, float y) {
    const float away = ((x - 0.5f) * (x - 0.5f) + (y - 0.5f) * (y - 0.5f)) * 4;
    const float light = clamp(1 - away, 0, 1);
    return (Texel){255, (int)(255 * light * light * light)};
}

// --- Where they lie in texture memory. Smaller copies of each lie in its right lower quarter.

static const struct {
    uint16_t x, y;
    uint16_t width, height;  // 16 times a power of 2
    Texel (*texel)(float x, float y);
    bool repeats;
} textures[Textures] = {
    [LetterTexture] = {0, 0, 512, 256, 0, false},  [Grain] = {512, 0, 128, 128, grain, true},
    [Ripples] = {640, 0, 128, 128, ripples, true}, [Tree] = {768, 0, 64, 128, tree, false},
    [Paper] = {832, 0, 64, 64, paper, true},       [Moon] = {896, 0, 64, 64, moon, false},
    [Glow] = {960, 0, 64, 64, glow, false},
};

TextureSize texture_size;

static uint32_t exponent(int size) {
    uint32_t power = 0;
    while (16 << power < size) ++power;
    return power;
}

static uint32_t slot(Texture t) {
    return (0x80u + textures[t].x / 16u) | (0xC0u + textures[t].y / 16u) << 8;
}

void texture(Texture t) {
    enum { SmoothBetweenSizes = 3, LightAndOpacity = 4, TimesColour = 2 };
    const uint32_t size = exponent(textures[t].width) | exponent(textures[t].height) << 3;
    const uint32_t repeats = textures[t].repeats ? 3 : 0;
    word(0x0C1 | SmoothBetweenSizes << 16);
    word(0x2C1 | size << 16 | repeats << 22 | LightAndOpacity << 26 | (uint32_t)TimesColour << 29);
    word(0x4C1 | slot(t) << 16);
    texture_size = (TextureSize){textures[t].width, textures[t].height};
}

// --- Letters: bright on a dark edge, so that they can be read on everything

TexturePlace letter_place(char letter) {
    const int number = letter - ' ';
    return (TexturePlace){(float)(number % LettersWide * LetterCellWidth) / 512,
                          (float)(number / LettersWide * LetterCellHeight) / 256};
}

static void draw_letters(volatile uint16_t* texels) {
    static uint8_t inside[LetterCellHeight * LetterCellWidth], edge[LetterCellHeight * LetterCellWidth];
    LetterSize size = {.unit = LetterUnit, .left = LetterMargin, .top = LetterMargin + 1};
    for (int number = 0; number < LettersWide * 5; ++number) {
        for (int i = 0; i < LetterCellWidth * LetterCellHeight; ++i) inside[i] = edge[i] = 0;
        size.half_width = 2.3f;
        draw_letter(inside, LetterCellWidth, LetterCellHeight, (char)(number + ' '), &size);
        size.half_width = 3.8f;
        draw_letter(edge, LetterCellWidth, LetterCellHeight, (char)(number + ' '), &size);
        const int left = number % LettersWide * LetterCellWidth,
                  top = number / LettersWide * LetterCellHeight;
        for (int y = 0; y < LetterCellHeight; ++y) {
            for (int x = 0; x < LetterCellWidth; ++x) {
                const int pixel = y * LetterCellWidth + x,
                          opacity = larger(inside[pixel], edge[pixel] * 5 / 8);
                texels[(top + y) * 512 + left + x] = (uint16_t)(inside[pixel] | opacity << 8);
            }
        }
    }
}

// --- The way into texture memory: the graphics chips fetch them, one in each video line

// Half as wide and high.
static void shrink(const volatile uint16_t* from, int width, int height, volatile uint16_t* to) {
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

static void transfer(Texture t, uint32_t bytes) {
    const uint32_t size = exponent(textures[t].width) | exponent(textures[t].height) << 3;
    const uint32_t entry[4] = {0x48000000u | TexelsPlace, bytes, slot(t) | size << 16 | 4 << 26, 0};
    for (uint32_t i = 0; i < 4; ++i) WORD(COMMAND_RAM + TablePlace + i * 4) = entry[i];
    WORD(TRANSFER_TABLE) = 0x48000000u | TablePlace;
    WORD(TRANSFER_COUNT) = 1;
    WORD(TRANSFER_START) = 1;
    while (WORD(TRANSFER_START) & 1) continue;
}

void make_textures(void) {
    volatile uint16_t* const first = &HALF(COMMAND_RAM + TexelsPlace);
    for (Texture t = 0; t < Textures; ++t) {
        int width = textures[t].width, height = textures[t].height;
        if (t == LetterTexture) draw_letters(first);
        for (int i = 0; t != LetterTexture && i < width * height; ++i) {
            const Texel texel = textures[t].texel(((float)(i % width) + 0.5f) / (float)width,
                                                  ((float)(i / width) + 0.5f) / (float)height);
            first[i] = (uint16_t)(clamp_int(texel.light, 0, 255) | clamp_int(texel.opacity, 0, 255) << 8);
        }
        volatile uint16_t* size = first;
        while (width > 2 && height > 2) {
            volatile uint16_t* const next = size + width * height;
            shrink(size, width, height, next);
            width /= 2;
            height /= 2;
            size = next;
        }
        size += width * height;
        // Two texels share a word, the first in its upper half.
        for (volatile uint16_t* pair = first; pair < size; pair += 2) {
            const uint16_t left = pair[0];
            pair[0] = pair[1];
            pair[1] = left;
        }
        transfer(t, (uint32_t)(size - first) * 2);
    }
}

bool textures_are_there(void) {
    enum { Row = 4096 };
    BYTE(BANK_OF_AREA_03) = BankTextureRam;
    bool same = true;
    for (int i = 0; i < 16; ++i) {
        const Texel made = grain(((float)i + 0.5f) / 128, 0.5f / 128);
        const uint32_t place = textures[Grain].y * Row + (uint32_t)(textures[Grain].x + i) * 2;
        same &= HALF(AREA_03 + place) == (clamp_int(made.light, 0, 255) | made.opacity << 8);
    }
    return same;
}
