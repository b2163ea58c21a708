/*
 * Builds triangle strips for lathe solids, boxes and flat cards. Each strip starts with
 * begin_strip() and takes its vertices in zigzag order, two for each step along it. Only the lathe
 * sets colours; boxes and cards set none.
 */
#include "solids.h"

#include "numbers.h"

/* The bumps depend only on the ring and the turn, so the strips above and below a ring meet
   without a gap. Whole multiples of the turn make them close after a full circle. */
static Point on_ring(const Ring* ring, float turn, float bumps) {
    const float radius =
        ring->radius * (1 + bumps * sine(turn * 3 + ring->height * 5) * cosine(turn * 2 - ring->height * 3));
    return (Point){sine(turn) * radius, ring->height, cosine(turn) * radius};
}

void turn_on_lathe(const Ring* rings, int count, int sides, Point foot, float bumps) {
    for (int i = 0; i + 1 < count; ++i) {
        const Ring *const upper = &rings[i], *const lower = &rings[i + 1];
        const float rise = upper->height - lower->height, widening = lower->radius - upper->radius;
        /* Gives the normal length 1. With radii 1 above and 4 below and a rise of 4, this is 1 /
           5, and the normal at turn 0 is (0, 0.6, 0.8). Neighbouring rings must differ in height
           or radius, or this divides by zero. */
        const float slope = 1 / square_root(rise * rise + widening * widening);
        begin_strip(false);
        /* The last pair repeats the first place, but with u at 2 instead of 0. */
        for (int side = 0; side <= sides; ++side) {
            const float turn = (float)side * (2 * PI / (float)sides), u = (float)side / (float)sides * 2;
            const Point normal = {sine(turn) * rise * slope, widening * slope, cosine(turn) * rise * slope};
            Point a = on_ring(upper, turn, bumps), b = on_ring(lower, turn, bumps);
            a = (Point){a.x + foot.x, a.y + foot.y, a.z + foot.z};
            b = (Point){b.x + foot.x, b.y + foot.y, b.z + foot.z};
            colour(upper->red, upper->green, upper->blue);
            vertex(a, normal, u, (float)i / (float)(count - 1));
            colour(lower->red, lower->green, lower->blue);
            vertex(b, normal, u, (float)(i + 1) / (float)(count - 1));
        }
    }
}

/* For the same winding on all sides, `down` cross `across` must point along `normal`. */
static void side(Point corner, Point across, Point down, Point normal) {
    begin_strip(false);
    for (int i = 0; i < 4; ++i) {
        const float x = (float)(i >> 1), y = (float)(i & 1);
        vertex((Point){corner.x + across.x * x + down.x * y, corner.y + across.y * x + down.y * y,
                       corner.z + across.z * x + down.z * y},
               normal, x, y);
    }
}

void box(Point low, Point high) {
    const Point size = {high.x - low.x, high.y - low.y, high.z - low.z};
    side((Point){low.x, high.y, high.z}, (Point){size.x, 0, 0}, (Point){0, -size.y, 0}, (Point){0, 0, 1});
    side((Point){low.x, high.y, low.z}, (Point){size.x, 0, 0}, (Point){0, 0, size.z}, (Point){0, 1, 0});
    side((Point){low.x, low.y, high.z}, (Point){size.x, 0, 0}, (Point){0, 0, -size.z}, (Point){0, -1, 0});
    side((Point){low.x, high.y, low.z}, (Point){0, 0, size.z}, (Point){0, -size.y, 0}, (Point){-1, 0, 0});
    side((Point){high.x, high.y, high.z}, (Point){0, 0, -size.z}, (Point){0, -size.y, 0}, (Point){1, 0, 0});
}

void draw_card(Point middle, float size, bool mirrored) {
    begin_strip(mirrored);
    for (int i = 0; i < 4; ++i) {
        const float u = (float)(i >> 1), v = (float)(i & 1);
        vertex((Point){middle.x + (u - 0.5f) * size, middle.y + (0.5f - v) * size, middle.z},
               (Point){0, 0, 1}, u, v);
    }
}
