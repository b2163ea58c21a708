// Writes the contents of some of the game's chips into a folder: the textures, and the flash ROM, which says
// where the textures have holes.
//
//     make-chips FOLDER
#include <stdint.h>
#include <stdio.h>
#include <stdlib.h>

#include "../hikaru/letters.h"

enum {
    Columns = 2048,
    Rows = 1856,
    Side = 64,   // width and height of a letter's tile, whose corners are transparent
    Road = 64,   // the first row of the road's texture
    Sky = 1728,  // the first row of the sky's texture
};

static uint8_t sheet[Rows][Columns], holes[Side][Columns / 8];

static int distance(int x, int y) {
    const int dx = 2 * x - Side + 1, dy = 2 * y - Side + 1;
    return dx * dx + dy * dy;
}

static void draw_tile(int tile, char letter) {
    uint8_t face[Side * Side] = {0};
    const float unit = 6.5f;
    const LetterSize size = {
        .unit = unit, .half_width = 3, .left = (Side - letter_width(letter) * unit) / 2, .top = 12.5f};
    draw_letter(face, Side, Side, letter, &size);
    for (int y = 0; y < Side; ++y) {
        for (int x = 0; x < Side; ++x) {
            const int column = tile * Side + x, shade = 90 + y;
            sheet[y][column] = (uint8_t)(shade + (255 - shade) * face[y * Side + x] / 255);
            if (distance(x, y) > (Side - 3) * (Side - 3))
                holes[y][(column >> 3) ^ 1] |= (uint8_t)(1 << (column & 7));
        }
    }
}

static uint8_t texel(int column, int row) {
    if (row >= Sky) return (uint8_t)(255 - (row - Sky));
    return (column / 32 + row / 32) % 2 ? 200 : 90;
}

static void write_chip(const char* folder, const char* name, const uint8_t* bytes, size_t count) {
    char path[4096];
    snprintf(path, sizeof path, "%s/%s", folder, name);
    FILE* const file = fopen(path, "wb");
    if (!file || fwrite(bytes, 1, count, file) != count || fclose(file) != 0) {
        perror(path);
        exit(1);
    }
}

int main(int count, char** arguments) {
    if (count != 2) return 2;
    for (int row = Road; row < Rows; ++row) {
        for (int column = 0; column < Columns; ++column) sheet[row][column] = texel(column, row);
    }
    for (int tile = 0; tile < 7; ++tile) draw_tile(tile, "SLOPESO"[tile]);
    write_chip(arguments[1], "flash", holes[0], sizeof holes);

    // Two chips contain the even rows, and two contain the odd rows. Each chip has every second texel of its
    // rows.
    for (int chip = 0; chip < 4; ++chip) {
        static uint8_t bytes[Rows / 2][Columns / 2];
        for (int row = 0; row < Rows / 2; ++row) {
            for (int column = 0; column < Columns / 2; ++column)
                bytes[row][column] = sheet[2 * row + chip / 2][2 * column + chip % 2];
        }
        const char name[] = {'t', 'e', 'x', 't', 'u', 'r', 'e', (char)('0' + chip), 0};
        write_chip(arguments[1], name, bytes[0], sizeof bytes);
    }
}
