/*
 * Draws straight into the framebuffer through the SH-4, without any command list. Text goes
 * through a table of letter shapes, which the first call of write_layer fills, and each pixel
 * mixes the text's colour with the ground according to that table. show_layer sets up the layer
 * that makes these pixels visible.
 */
#include "display.h"

#include "letters.h"
#include "numbers.h"

#define LAYERS 0x1A000180u
enum { Corner = 0x10, OppositeCorner = 0x14, Wide = 0x30, Enabled = 0x34, Above = 0x38, Keyed = 0x3C };

enum { LetterWidth = 13, LetterHeight = 20, Letters = 96 };
static uint8_t letters[Letters][LetterHeight][LetterWidth];
static bool letters_drawn;

static volatile Pixel* pixel_at(int x, int y) {
    return &HALF(FRAMEBUFFER + (uint32_t)y * 4096 +
                 (uint32_t)(x ^ 1) * 2);  // each word holds two pixels, with the left pixel in the upper half
}

void show_layer(bool on) {
    WORD(LAYERS + Corner) = 0;
    // The corner is the last row and the last pair of pixels, 319, since columns count in twos
    // here.
    WORD(LAYERS + OppositeCorner) = 479 << 9 | 639 >> 1;
    WORD(LAYERS + Wide) = 0;
    WORD(LAYERS + Above) = 1;
    WORD(LAYERS + Keyed) = 1 << 1;
    WORD(LAYERS + Enabled) = on;
}

void fill_layer(int x, int y, int width, int height, Pixel colour) {
    for (int row = y; row < y + height; ++row) {
        for (int column = x; column < x + width; ++column) *pixel_at(column, row) = colour;
    }
}

static void draw_letters(void) {
    for (int i = 0; i < Letters; ++i) {
        const char letter = (char)(i + ' ');
        // Half of the unused width goes to the left: a letter 2 units wide moves by 1 unit, or 2.1
        // pixels.
        const float unit = 2.1f, beside = (4 - letter_width(letter)) / 2;  // all letters get the same width
        const LetterSize size = {.unit = unit, .half_width = 0.9f, .left = 1.5f + beside * unit, .top = 3};
        draw_letter(letters[i][0], LetterWidth, LetterHeight, letter, &size);
    }
    letters_drawn = true;
}

// Mixes each 5-bit colour separately: `part` 0 gives `under` and 255 gives `over`. From 31 to 0
// with a part of 128, the result is 31 - 15 = 16.
static Pixel blend(Pixel over, Pixel under, int part) {
    int blended = 0x8000;
    for (int shift = 0; shift < 15; shift += 5) {
        const int a = under >> shift & 31, b = over >> shift & 31;
        blended |= (a + (b - a) * part / 255) << shift;
    }
    return (Pixel)blended;
}

// The text may contain only the characters from 32 to 127, because they index the table directly.
void write_layer(int x, int y, const char* text, Pixel colour, Pixel ground) {
    if (!letters_drawn) draw_letters();
    for (; *text; ++text, x += LetterWidth) {
        for (int row = 0; row < LetterHeight; ++row) {
            for (int column = 0; column < LetterWidth; ++column)
                *pixel_at(x + column, y + row) = blend(colour, ground, letters[*text - ' '][row][column]);
        }
    }
}
