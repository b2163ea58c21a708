/*
 * Writes the commands for a painted distance into the list in progress: two ranges of hills, or a
 * sky with colour bands, stars and a moon. Each function first sets the surface and polygon type,
 * which stay in force for the vertices after them. The caller's `upside_down` goes on to the
 * strips and cards, because a mirrored matrix turns their corners around.
 */
#include "backdrop.h"

#include "numbers.h"
#include "solids.h"

// The result lies between -0.78 and 0.98, so the first range in write_hills is about 10 to 21
// units high. The absolute value turns smooth waves into sharp creases.
static float ridge(float at, float seed) {
    return sine(at * 3 + seed) * 0.5f + sine(at * 7.3f + seed * 2) * 0.28f +
           absolute(sine(at * 17 + seed * 3)) * 0.2f;
}

void write_hills(bool upside_down) {
    static const Surface flat = {0};
    surface(&flat);
    polygons(Background, 255);
    static const struct {
        float height, rough, seed;
        uint8_t top[3], foot[3];
    } ranges[] = {{15, 6, 1.0f, {92, 62, 124}, {190, 104, 120}}, {8, 4, 4.0f, {52, 40, 92}, {110, 66, 106}}};
    for (int i = 0; i < 2; ++i) {
        begin_strip(upside_down);
        for (int column = 0; column <= 88; ++column) {
            const float x = (float)(column - 44) * 5;
            colour(ranges[i].top[0], ranges[i].top[1], ranges[i].top[2]);
            vertex((Point){x, ranges[i].height + ranges[i].rough * ridge(x * 0.02f, ranges[i].seed), -170},
                   (Point){0, 0, 1}, 0, 0);
            colour(ranges[i].foot[0], ranges[i].foot[1], ranges[i].foot[2]);
            // The foot reaches below 0, where the sky's lowest band ends.
            vertex((Point){x, -1, -170}, (Point){0, 0, 1}, 0, 0);
        }
    }
}

void write_sky(bool upside_down) {
    static const Surface flat = {0};
    static const Surface light = {.textured = true, .blending = Added};
    static const Surface disc = {.textured = true};
    surface(&flat);
    polygons(Background, 255);
    static const struct {
        float height;
        uint8_t red, green, blue;
    } bands[] = {{190, 8, 10, 38},   {110, 20, 20, 66},   {62, 58, 38, 102},
                 {34, 122, 62, 122}, {16, 208, 104, 116}, {0, 255, 164, 110}};
    // Neighbouring entries share a height and a colour, so six entries make five strips without
    // gaps or visible steps.
    for (int i = 0; i + 1 < (int)(sizeof bands / sizeof *bands); ++i) {
        begin_strip(upside_down);
        for (int x = -280; x <= 280; x += 560) {
            for (int k = 0; k < 2; ++k) {
                colour(bands[i + k].red, bands[i + k].green, bands[i + k].blue);
                vertex((Point){(float)x, bands[i + k].height, -180}, (Point){0, 0, 1}, 0, 0);
            }
        }
    }
    surface(&light);
    texture(Glow);
    // Starting from the same number each time keeps the stars in place from picture to picture,
    // and gives the reflection the same stars.
    uint32_t place = 7;
    for (int star = 0; star < 110; ++star) {
        const float x = (float)(next_random(&place) % 440) - 220,
                    y = 40 + (float)(next_random(&place) % 1200) / 10;
        const int bright = 90 + (int)(next_random(&place) % 160);
        colour(bright, bright, 255);
        draw_card((Point){x, y, -179}, 1.0f, upside_down);
    }
    colour(120, 100, 140);
    draw_card((Point){56, 37, -178}, 74, upside_down);
    if (TESTED(upside_down)) return;  // the water reflects the moon's glow, but not its disc
    surface(&disc);
    texture(Moon);
    colour(255, 240, 214);
    draw_card((Point){56, 37, -177}, 15, false);
}
