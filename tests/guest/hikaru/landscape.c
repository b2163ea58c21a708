#include "landscape.h"

#include "numbers.h"

// The landscape consists of rows across the river. The rows stay in place while the boat passes them.
enum { RowLength = 5, Rows = 34, RowsBehind = 3 };

static int first_row(const RiverView* view) {
    return (int)(view->way / RowLength) - RowsBehind;
}

// Returns a number from 0 to 1 that looks random, but depends only on `row` and `question`. Each random
// choice has its own `question`, for example the height of a tree.
static float chance(int row, int question) {
    uint32_t hash = (uint32_t)row * 374761393u + (uint32_t)question * 668265263u;
    hash = (hash ^ hash >> 13) * 1274126177u;
    return (float)((hash ^ hash >> 16) & 0xFFFF) / 65536;
}

static Point upright_or_not(Point p, bool mirrored) {
    return mirrored ? (Point){p.x, -p.y, p.z} : p;
}

// Reflections in the water are darker.
static void tint(int red, int green, int blue, bool mirrored) {
    const int shade = mirrored ? 2 : 3;
    colour(red * shade / 3, green * shade / 3, blue * shade / 3);
}

// --- The ground, in steps from under the water up into the hills

enum { Steps = 6, FirstHill = 4 };

// The land does not change, so each row is computed only once, when the boat first comes near it.
typedef struct {
    bool known;
    int number;
    float middle;  // the river's middle
    // The left bank, then the right bank. Only x and y are used here. ground_at() computes z, which changes
    // as the boat moves.
    Point banks[2][Steps];
} Row;

// The ground is rough near the river. The hills are smooth, because their outline is visible against the sky.
static Point survey(int row, int side, int step) {
    static const float away[Steps] = {-0.6f, 0.4f, 3, 9, 22, 60};
    static const float high[Steps] = {-0.8f, 0.2f, 0.9f, 2.6f, 7, 17};
    const float way = (float)(row * RowLength);
    const float rough = step == 0 ? 0 : chance(row, side * 16 + step);
    const float roll =
        0.5f + 0.3f * sine(way * 0.045f + (float)(side * 2)) + 0.2f * sine(way * 0.017f + (float)side);
    const float aside = away[step] * (0.9f + (step < FirstHill ? 0.2f * rough : 0));
    return (Point){river_middle(way) + (RiverHalfWidth + 1.2f * chance(row, side) + aside) * (float)side,
                   high[step] * (0.55f + 0.9f * (step < FirstHill ? rough : roll)), 0};
}

static const Row* row_at(int number) {
    enum { Remembered = 64 };
    static Row rows[Remembered];
    Row* const row = &rows[number & (Remembered - 1)];
    if (row->known && row->number == number) return row;
    row->known = true;
    row->number = number;
    row->middle = river_middle((float)(number * RowLength));
    for (int step = 0; step < Steps; ++step) {
        row->banks[0][step] = survey(number, -1, step);
        row->banks[1][step] = survey(number, 1, step);
    }
    return row;
}

static Point ground_at(const RiverView* view, int row, int side, int step) {
    const Point ground = row_at(row)->banks[side > 0][step];
    return (Point){ground.x, ground.y, view->way - (float)(row * RowLength)};
}

static void write_ground(const RiverView* view, int row, int side, bool mirrored) {
    static const uint8_t colours[Steps][3] = {{60, 60, 70}, {120, 110, 100}, {70, 96, 74},
                                              {52, 84, 70}, {40, 66, 70},    {34, 52, 68}};
    const Point normal = upright_or_not((Point){-0.45f * (float)side, 0.85f, 0.25f}, mirrored);
    begin_strip(mirrored);
    for (int i = 0; i < Steps; ++i) {
        const int step = side < 0 ? Steps - 1 - i : i;  // always from left to right
        if (mirrored && TESTED(step) == 0) continue;    // the first step is under water
        tint(colours[step][0], colours[step][1], colours[step][2], mirrored);
        for (int on = row + 1; on >= row; --on)
            vertex(upright_or_not(ground_at(view, on, side, step), mirrored), normal, (float)step * 0.7f,
                   (float)((row & 15) + on - row) * 0.5f);
    }
}

// --- Trees: flat pictures that stand on the ground

static void write_tree(const RiverView* view, int row, int side, int number, bool mirrored) {
    const int question = side * 64 + number * 8;
    if (chance(row, question) < 0.3f) return;
    const Point ground = ground_at(view, row, side, 2 + number);
    const float height = 3.2f + 4 * chance(row, question + 1), width = height * 0.52f;
    const float x = ground.x + 4 * chance(row, question + 2) * (float)side;
    const int green = 76 + (int)(40 * chance(row, question + 3));
    tint(green * 2 / 3, green, green * 9 / 10, mirrored);
    begin_strip(mirrored);
    for (int corner = 0; corner < 4; ++corner) {
        const float u = (float)(corner >> 1), v = (float)(corner & 1);
        const Point at = {x + (u - 0.5f) * width, ground.y - 0.3f + (1 - v) * height, ground.z};
        vertex(upright_or_not(at, mirrored), upright_or_not((Point){(u - 0.5f) * 1.4f, 0.5f, 0.8f}, mirrored),
               u, v);
    }
}

void write_banks(const RiverView* view, bool mirrored) {
    static const Surface matt = {.lit = true, .textured = true, .foggy = true};
    const int first = first_row(view);
    surface(&matt);
    texture(Grain);
    polygons(Opaque, 255);
    for (int row = first; row < first + Rows; ++row) {
        write_ground(view, row, -1, mirrored);
        write_ground(view, row, 1, mirrored);
    }
    texture(Tree);
    polygons(WithHoles, 255);
    for (int row = first; row < first + Rows; ++row) {
        for (int number = 0; number < 2; ++number) {
            write_tree(view, row, -1, number, mirrored);
            write_tree(view, row, 1, number, mirrored);
        }
    }
}

// --- The water

enum { WavesAcross = 10, GlintRows = 20 };

// Two sets of waves cross each other. The farther away the water is, the more clearly it shows reflections.
static void write_waves(const RiverView* view, int row) {
    begin_strip(false);
    for (int i = 0; i <= WavesAcross; ++i) {
        for (int on = row + 1; on >= row; --on) {
            const float way = (float)(on * RowLength), z = view->way - way;
            const float x = row_at(on)->middle + ((float)i / WavesAcross * 2 - 1) * (RiverHalfWidth + 2);
            const float a = x * 0.9f + way * 0.55f + view->time * 1.7f,
                        b = x * -0.5f + way * 0.8f - view->time * 1.3f;
            const Point normal = {0.1f * cosine(a) - 0.06f * cosine(b), 1,
                                  0.12f * cosine(a) + 0.1f * cosine(b)};
            const float far = clamp(-z * 0.012f, 0, 1);
            faint_vertex((Point){x, 0.03f * sine(a), z}, normal, 0, 0, (uint8_t)(190 - 120 * far));
        }
    }
}

// Writes the glints on the waves. They drift along the river and fade with distance.
static void write_glints(const RiverView* view, int row, int first) {
    const float drift = view->time * 0.12f, moved = drift - (float)(int)drift;
    begin_strip(false);
    for (int side = -1; side <= 1; ++side) {
        for (int on = row + 1; on >= row; --on) {
            const float way = (float)(on * RowLength);
            const float x = row_at(on)->middle + (float)side * (RiverHalfWidth + 1);
            const int light = 70 - 70 * larger(on - first - 1, 0) / GlintRows;
            colour(light, light, light * 5 / 4);
            vertex((Point){x, 0.05f, view->way - way}, (Point){0, 1, 0}, x * 0.11f + 2,
                   (float)((row & 15) + on - row) * 0.5f + moved);
        }
    }
}

void write_water(const RiverView* view) {
    static const Surface waves = {.lit = true, .foggy = true, .shine = {70, 70, 70}, .sharpness = 70};
    static const Surface glints = {.textured = true, .blending = Added};
    const int first = first_row(view);
    surface(&waves);
    polygons(Translucent, 255);
    colour(10, 34, 66);
    for (int row = first; row < first + Rows; ++row) write_waves(view, row);
    surface(&glints);
    texture(Ripples);
    for (int row = first; row < first + GlintRows; ++row) write_glints(view, row, first);
}
