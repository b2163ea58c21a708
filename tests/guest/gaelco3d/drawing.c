#include "drawing.h"

#include "board.h"

// Words of SHARED: the number and place of the list that is asked for, and the number of the last one drawn.
// Two lists follow; one is written while the other one is drawn.
enum { Asked, Place, Drawn, FirstList = 0x10, ListWords = 0x37F0 };
enum { SharedPlace = 0x1000 };  // where the geometry processor sees the first word

static volatile uint16_t* at;
static volatile uint16_t* list;

static void put(int value) {
    *at++ = (uint16_t)value;
}
static void put_vector(Vector v) {
    put(v.x);
    put(v.y);
    put(v.z);
}

void begin_list(void) {
    at = list = &SHARED[FirstList + (SHARED[Asked] & 1 ? ListWords : 0)];
}

void end_list(void) {
    put(End);
    SHARED[Place] = (uint16_t)(SharedPlace + (list - SHARED));
    ++SHARED[Asked];
    LATCH(GeometryLine) = 0;
    LATCH(GeometryLine) = 1;
}

uint16_t lists_drawn(void) {
    return SHARED[Drawn];
}

void turned_view(uint16_t angle, Vector origin) {
    const int16_t across = sine(angle + 0x4000), away = sine(angle);
    put(View);
    put_vector((Vector){across, 0, (int16_t)-away});
    put_vector((Vector){0, One, 0});
    put_vector((Vector){away, 0, across});
    put_vector(origin);
}
void flat_view(int16_t distance) {
    turned_view(0, (Vector){0, 0, distance});
}

static void put_piece(uint16_t colours, uint16_t row, uint16_t column, uint16_t width, uint16_t height) {
    put(Piece);
    put(colours);
    put(row);
    put(column);
    put(width);
    put(height);
}
void piece(uint16_t colours, Texture texture, Vector corner, Vector across, Vector down) {
    put_piece(colours, texture_row(), texture_column(texture), TextureSide, TextureSide);
    put_vector(corner);
    put_vector(across);
    put_vector(down);
}

void model(ModelNumber number) {
    put(Model);
    put(number * ModelWords);
}

// --- Writing

static void write_letter(int16_t x, int16_t y, char letter) {
    const uint16_t column = (uint16_t)(letter - ' ') * LetterWidth;
    put_piece(LetterColours | InFront, 0, column, LetterWidth, LetterHeight);
    put_vector((Vector){x, y, 0});
    put_vector((Vector){LetterWidth, 0, 0});
    put_vector((Vector){0, -LetterHeight, 0});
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

// An arch for each half of a turn, to about a hundredth.
int16_t sine(uint16_t angle) {
    const int32_t half = angle & 0x7FFF;                  // 0 to 0x7FFF
    const int32_t arch = (half * (0x8000 - half)) >> 14;  // 0 to 0x4000
    const int16_t value = (int16_t)(arch - ((arch * (0x4000 - arch)) >> 16));
    return angle & 0x8000 ? (int16_t)-value : value;
}
