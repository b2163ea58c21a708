/*
 * Draws letters as smooth-edged lines into a picture with one byte per pixel, from strokes kept as
 * strings of digits. A letter's string is looked up, each stroke becomes a list of points in
 * pixels, its corners are cut a few times, and the line through the points is drawn piece by
 * piece. Pieces only raise a pixel's value, so strokes can overlap in any order, but whatever is
 * already in the picture stays. Widths come from the same strings, in units instead of pixels.
 */
#include "letters.h"

#include <stdbool.h>

#include "numbers.h"

// The strokes of each letter. A stroke is a list of points. Each point has two digits: its column (0 to 4)
// and its row (0 to 7). The stroke is a line from point to point, with rounded corners. If the last point
// equals the first, that corner is rounded, too.
static const char* const letters[] = {
    // the * is drawn as a multiplication sign
    ['!' - ' '] = "0004 0606",
    ['\'' - ' '] = "0001",
    ['%' - ' '] = "4006 0101 4545",
    ['(' - ' '] = "10010516",
    [')' - ' '] = "00111506",
    ['+' - ' '] = "0343 2125",
    [',' - ' '] = "1607",
    ['-' - ' '] = "0333",
    ['.' - ' '] = "0606",
    ['/' - ' '] = "4006",
    ['0' - ' '] = "0040460600",
    ['1' - ' '] = "1120 2026",
    ['2' - ' '] = "0100404206 0646",
    ['3' - ' '] = "0100404313 1343460605",
    ['4' - ' '] = "3630 3004 0444",
    ['5' - ' '] = "4000 0002 0242460605",
    ['6' - ' '] = "300004 0242460602",
    ['7' - ' '] = "0040 4016",
    ['8' - ' '] = "0040430300 0343460603",
    ['9' - ' '] = "164642 0040440400",
    [':' - ' '] = "0202 0505",
    ['<' - ' '] = "3003 0336",
    ['=' - ' '] = "0242 0444",
    ['>' - ' '] = "0033 3306",
    ['?' - ' '] = "010040432324 2626",
    ['A' - ' '] = "0620 2046 1434",
    ['B' - ' '] = "0006 0020 20404323 0323 23434626 0626",
    ['C' - ' '] = "414000064645",
    ['D' - ' '] = "0006 0020 20404626 0626",
    ['E' - ' '] = "0006 0040 0333 0646",
    ['F' - ' '] = "0006 0040 0333",
    ['G' - ' '] = "414000064643 4323",
    ['H' - ' '] = "0006 4046 0343",
    ['I' - ' '] = "0006",
    ['J' - ' '] = "30360604",
    ['K' - ' '] = "0006 4004 1346",
    ['L' - ' '] = "0006 0646",
    ['M' - ' '] = "0006 0024 2440 4046",
    ['N' - ' '] = "0006 0046 4640",
    ['O' - ' '] = "0040460600",
    ['P' - ' '] = "0006 0020 20404323 0323",
    ['Q' - ' '] = "0040460600 3446",
    ['R' - ' '] = "0006 0020 20404323 0323 2346",
    ['S' - ' '] = "4140000343460605",
    ['T' - ' '] = "0040 2026",
    ['U' - ' '] = "00064640",
    ['V' - ' '] = "0026 2640",
    ['W' - ' '] = "0016 1622 2236 3640",
    ['X' - ' '] = "0046 4006",
    ['Y' - ' '] = "0023 4023 2326",
    ['Z' - ' '] = "0040 4006 0646",
    ['_' - ' '] = "0646",
    ['*' - ' '] = "0346 4306",
};

typedef struct {
    float x, y;
} Point;
// Room for one stroke after rounding, which nothing checks. A closed stroke of 16 points grows to
// 31 and then 61; one of 17 would need 65. The longest in the table, S, has 8 points and ends with
// 26.
enum { MostPoints = 64 };

// Small letters share the strokes of the capitals. A character without strokes gets an empty
// string, so it has width 0 and draws nothing.
static const char* strokes_of(char letter) {
    if (letter >= 'a' && letter <= 'z') letter -= 'a' - 'A';
    // Characters below the space wrap around to huge numbers, so the one comparison with the
    // table's size rejects them too.
    const unsigned place = (unsigned)(letter - ' ');
    const char* const strokes = place < sizeof letters / sizeof *letters ? letters[place] : 0;
    return TESTED(strokes) ? strokes : "";
}

float letter_width(char letter) {
    if (letter == ' ') return 2;
    int widest = 0;
    for (const char* at = strokes_of(letter); *at; at += at[2] == ' ' ? 3 : 2) {
        if (at[0] - '0' > widest) widest = at[0] - '0';
    }
    return (float)widest;
}

// Makes a line rounder by cutting off its corners. After a few calls, the line looks like a curve. Returns
// the new number of points.
static int round_corners(const Point* points, int count, bool closed, Point* rounded) {
    // An open line of n points becomes 2n - 2 points, a closed one 2n - 1.
    int made = 0;
    if (!closed) rounded[made++] = points[0];
    for (int i = 0; i + 1 < count; ++i) {
        const Point a = points[i], b = points[i + 1];
        const Point after = {a.x + (b.x - a.x) * 0.25f, a.y + (b.y - a.y) * 0.25f};
        const Point before = {a.x + (b.x - a.x) * 0.75f, a.y + (b.y - a.y) * 0.75f};
        // Each piece keeps its middle half: from 0 to 4, the points 1 and 3 remain. The ends of an
        // open line are not cut, so that strokes still meet there.
        if (closed || i != 0) rounded[made++] = after;
        if (closed || i + 2 != count) rounded[made++] = before;
    }
    // Repeating the first new point keeps a closed line closed for the next call.
    rounded[made++] = closed ? rounded[0] : points[count - 1];
    return made;
}

// Finds each pixel's distance from the nearest point of the line, which gives the line round ends.
// `length` is the squared length.
static void draw_line(uint8_t* pixels, int width, int height, Point a, Point b, float half_width) {
    const float dx = b.x - a.x, dy = b.y - a.y, length = dx * dx + dy * dy;
    const float reach = half_width + 1;
    const int x0 = larger(0, (int)(smaller_float(a.x, b.x) - reach)),
              x1 = smaller(width - 1, (int)(larger_float(a.x, b.x) + reach));
    const int y0 = larger(0, (int)(smaller_float(a.y, b.y) - reach)),
              y1 = smaller(height - 1, (int)(larger_float(a.y, b.y) + reach));
    for (int y = y0; y <= y1; ++y) {
        for (int x = x0; x <= x1; ++x) {
            const float px = (float)x + 0.5f - a.x, py = (float)y + 0.5f - a.y;
            // A dot is a line from a point to itself. Its length is 0, which must not be divided
            // by.
            const float along = length > 0 ? clamp((px * dx + py * dy) / length, 0, 1) : 0;
            const float away_x = px - along * dx, away_y = py - along * dy;
            const float away = square_root(away_x * away_x + away_y * away_y);
            // With a half width of 2, a pixel centre 1.5 away gets 255, one 2 away gets 127, and
            // one 2.5 away gets 0.
            const int covered = (int)(clamp(half_width - away + 0.5f, 0, 1) * 255);
            uint8_t* const pixel = &pixels[y * width + x];
            // Keeping the larger value prevents seams and bright spots where pieces join.
            if (covered > *pixel) *pixel = (uint8_t)covered;
        }
    }
}

void draw_letter(uint8_t* pixels, int width, int height, char letter, const LetterSize* size) {
    const char* at = strokes_of(letter);
    while (*at) {
        Point points[2][MostPoints];
        int count = 0;
        for (; *at && *at != ' '; at += 2) {
            points[0][count++] = (Point){size->left + (float)(at[0] - '0') * size->unit,
                                         size->top + (float)(at[1] - '0') * size->unit};
        }
        if (*at == ' ') ++at;
        int now = 0;
        const bool closed =
            points[0][0].x == points[0][count - 1].x && points[0][0].y == points[0][count - 1].y;
        // Rounding makes more points than it reads, so it can't work in place and the two arrays
        // take turns. Strokes that already have over 12 points stop after two rounds.
        for (int times = 0; count > 2 && times < (count > 12 ? 2 : 3); ++times) {
            count = round_corners(points[now], count, closed, points[1 - now]);
            now = 1 - now;
        }
        for (int i = 0; i + 1 < count; ++i)
            draw_line(pixels, width, height, points[now][i], points[now][i + 1], size->half_width);
    }
}
