#include "drawing.h"

#include "board.h"

// The positions of words in SHARED:
//
//     Asked      how many lists were sent to the geometry processor
//     Place      the address of the latest list, as the geometry processor sees it
//     Drawn      how many lists the geometry processor has drawn
//     FirstList  room for two lists of ListWords words each, so that the next list can be written while
//                the latest list is drawn
enum { Asked, Place, Drawn, FirstList = 0x10, ListWords = 0x37F0 };
enum { SharedPlace = 0x1000 };  // where the geometry processor sees SHARED's first word

static volatile uint16_t* at;
static volatile uint16_t* list;

static volatile uint16_t* put_vector(volatile uint16_t* to, Vector v) {
    to[0] = (uint16_t)v.x;
    to[1] = (uint16_t)v.y;
    to[2] = (uint16_t)v.z;
    return to + 3;
}

void begin_list(void) {
    at = list = &SHARED[FirstList + (SHARED[Asked] & 1 ? ListWords : 0)];
}

void end_list(void) {
    *at = End;
    while (SHARED[Drawn] != SHARED[Asked]) {
    }
    SHARED[Place] = (uint16_t)(SharedPlace + (list - SHARED));
    ++SHARED[Asked];
    LATCH(GeometryLine) = 0;
    LATCH(GeometryLine) = 1;
}

void turned_view(uint16_t angle, Vector origin) {
    const int16_t across = sine(angle + 0x4000), away = sine(angle);
    volatile uint16_t* to = at;
    *to++ = View;
    to = put_vector(to, (Vector){across, 0, (int16_t)-away});
    to = put_vector(to, (Vector){0, One, 0});
    to = put_vector(to, (Vector){away, 0, across});
    at = put_vector(to, origin);
}
void flat_view(int16_t distance) {
    turned_view(0, (Vector){0, 0, distance});
}

typedef struct {
    uint16_t row, column, width, height;
} Texels;

static void put_piece(uint16_t colours, Texels texels, Vector corner, Vector across, Vector down) {
    volatile uint16_t* to = at;
    to[0] = Piece;
    to[1] = colours;
    to[2] = texels.row;
    to[3] = texels.column;
    to[4] = texels.width;
    to[5] = texels.height;
    to = put_vector(to + 6, corner);
    to = put_vector(to, across);
    at = put_vector(to, down);
}
void piece(uint16_t colours, Texture texture, Vector corner, Vector across, Vector down) {
    const Texels texels = {texture_row(), texture_column(texture), TextureSide, TextureSide};
    put_piece(colours, texels, corner, across, down);
}

void model(ModelNumber number) {
    at[0] = Model;
    at[1] = (uint16_t)(number * ModelWords);
    at += 2;
}

// --- Writing

static void write_letter(int16_t x, int16_t y, char letter) {
    const uint16_t column = (uint16_t)((letter - ' ') * LetterWidth);
    put_piece(LetterColours | InFront, (Texels){0, column, LetterWidth, LetterHeight}, (Vector){x, y, 0},
              (Vector){LetterWidth, 0, 0}, (Vector){0, -LetterHeight, 0});
}

int16_t write_text(int16_t x, int16_t y, const char* text) {
    for (; *text; ++text, x += LetterWidth)
        if (*text != ' ') write_letter(x, y, *text);
    return x;
}

int16_t write_number(int16_t x, int16_t y, uint16_t value, uint16_t base) {
    char digits[6];
    char* first = &digits[sizeof digits - 1];
    const char* const enough = base == 16 ? &digits[1] : first - 1;
    *first = 0;
    do {
        *--first = "0123456789ABCDEF"[value % base];
        value /= base;
    } while (value != 0 || first > enough);
    return write_text(x, y, first);
}

// Approximates each half of a turn with a polynomial of degree 4. The error is about a hundredth.
int16_t sine(uint16_t angle) {
    const uint16_t half = angle & 0x7FFF, rest = 0x8000 - half;
    const uint16_t arch = (uint16_t)(((uint32_t)half * rest) >> 14);  // 0 to 0x4000
    const uint16_t missing = 0x4000 - arch;
    const int16_t value = (int16_t)(arch - (((uint32_t)arch * missing) >> 16));
    return angle & 0x8000 ? (int16_t)-value : value;
}
