#include "river.h"

#include "numbers.h"

// The two leave each other words in the box: the master a number with every request, the slave the number it
// has done.
static uint32_t requests;

static uint32_t bits_of(float value) {
    return ((union {
               float real;
               uint32_t bits;
           }){value})
        .bits;
}
static float real_of(uint32_t bits) {
    return ((union {
               uint32_t bits;
               float real;
           }){bits})
        .real;
}

float river_middle(float way) {
    return 6 * sine(way * 0.021f) + 3 * sine(way * 0.043f + 1);
}

// --- The master's side

// Where the slave writes, in its RAM. The graphics chips still read the one before.
enum { ListsPlace = 0x1000000, ListBytes = 0x100000, PartBytes = 0x40000 };
static uint32_t list_place(uint32_t request) {
    return ListsPlace + (request & 1) * ListBytes;
}

void ask_for_river(const RiverView* view) {
    WORD(BOX + BoxFirst) = bits_of(view->way);
    WORD(BOX + BoxSecond) = bits_of(view->time);
    WORD(BOX + BoxRequest) = ++requests;
}

bool river_is_ready(void) {
    return WORD(BOX + BoxDone) == requests;
}

River wait_for_river(void) {
    while (!river_is_ready()) continue;
    const ListAddress first = GPU_SLAVE_RAM | list_place(requests);
    return (River){first, first + PartBytes, first + 2 * PartBytes};
}

// --- The slave's side

enum { RowLength = 5, Rows = 34, RowsBehind = 3, Steps = 6, WaterSteps = 10 };

static uint32_t hash(int a, int b) {
    uint32_t h = (uint32_t)a * 374761393u + (uint32_t)b * 668265263u;
    h = (h ^ h >> 13) * 1274126177u;
    return h ^ h >> 16;
}
static float random_part(int row, int what) {
    return (float)(hash(row, what) & 0xFFFF) / 65536;
}

// The bank across, from under the water up into the hills, which roll gently: they are seen against the sky.
static Point bank_point(int row, int side, int step, float way) {
    static const float away[Steps] = {-0.6f, 0.4f, 3, 9, 22, 60};
    static const float high[Steps] = {-0.8f, 0.2f, 0.9f, 2.6f, 7, 17};
    const float down = (float)(row * RowLength);
    const float rough = step == 0 ? 0 : random_part(row, side * 16 + step);
    const float hill =
        0.5f + 0.3f * sine(down * 0.045f + (float)(side * 2)) + 0.2f * sine(down * 0.017f + (float)side);
    const float x =
        RiverHalfWidth + 1.2f * random_part(row, side) + away[step] * (0.9f + (step < 4 ? 0.2f * rough : 0));
    return (Point){river_middle(down) + x * (float)side,
                   high[step] * (0.55f + 0.9f * (step < 4 ? rough : hill)), way - down};
}

static void write_banks(int first_row, float way, bool mirrored) {
    static const Surface ground = {.lit = true, .textured = true, .foggy = true};
    static const uint8_t colours[Steps][3] = {{60, 60, 70}, {120, 110, 100}, {70, 96, 74},
                                              {52, 84, 70}, {40, 66, 70},    {34, 52, 68}};
    const float up = mirrored ? -1 : 1;
    const int shade = mirrored ? 2 : 3;
    surface(&ground);
    texture(Grain);
    polygons(Opaque, 255);
    for (int row = first_row; row < first_row + Rows; ++row) {
        for (int side = -1; side <= 1; side += 2) {
            begin_strip(mirrored);
            for (int i = 0; i < Steps; ++i) {
                const int step = side < 0 ? Steps - 1 - i : i;  // always from the left to the right
                colour(colours[step][0] * shade / 3, colours[step][1] * shade / 3,
                       colours[step][2] * shade / 3);
                for (int near = 1; near >= 0; --near) {
                    Point at = bank_point(row + near, side, step, way);
                    at.y *= up;
                    vertex(at, (Point){-0.45f * (float)side, 0.85f * up, 0.25f}, (float)step * 0.7f,
                           (float)((row + near) & 15) * 0.5f);
                }
            }
        }
    }

    static const Surface leaves = {.lit = true, .textured = true, .foggy = true};
    surface(&leaves);
    texture(Tree);
    polygons(WithHoles, 255);
    for (int row = first_row + Rows - 1; row >= first_row; --row) {
        for (int side = -1; side <= 1; side += 2) {
            for (int tree = 0; tree < 2; ++tree) {
                const int number = side * 64 + tree * 8;
                if (random_part(row, number) < 0.3f) continue;
                const Point foot = bank_point(row, side, 2 + tree, way);
                const float height = 3.2f + 4 * random_part(row, number + 1), width = height * 0.52f;
                const float x = foot.x + (random_part(row, number + 2) * 4) * (float)side;
                const int green = 76 + (int)(40 * random_part(row, number + 3));
                colour(green * 2 / 3 * shade / 3, green * shade / 3, green * 9 / 10 * shade / 3);
                begin_strip(mirrored);
                for (int corner = 0; corner < 4; ++corner) {
                    const float u = (float)(corner >> 1), v = (float)(corner & 1);
                    vertex((Point){x + (u - 0.5f) * width, (foot.y - 0.3f + (1 - v) * height) * up, foot.z},
                           (Point){(u - 0.5f) * 1.4f, 0.5f * up, 0.8f}, u, v);
                }
            }
        }
    }
}

static void write_water(int first_row, float way, float time) {
    // Clear below the eye, a mirror far away.
    static const Surface waves = {.lit = true, .foggy = true, .shine = {70, 70, 70}, .sharpness = 70};
    surface(&waves);
    polygons(Translucent, 255);
    colour(10, 34, 66);
    for (int row = first_row; row < first_row + Rows; ++row) {
        begin_strip(false);
        for (int step = 0; step <= WaterSteps; ++step) {
            for (int near = 1; near >= 0; --near) {
                const float down = (float)((row + near) * RowLength);
                const float x =
                    river_middle(down) + ((float)step / WaterSteps * 2 - 1) * (RiverHalfWidth + 2);
                const float z = way - down;
                const float a = x * 0.9f + down * 0.55f + time * 1.7f,
                            b = x * -0.5f + down * 0.8f - time * 1.3f;
                const float slope_x = 0.10f * cosine(a) - 0.06f * cosine(b),
                            slope_z = 0.12f * cosine(a) + 0.1f * cosine(b);
                const float far = clamp(-z * 0.012f, 0, 1);
                faint_vertex((Point){x, 0.03f * sine(a), z}, (Point){slope_x, 1, slope_z}, 0, 0,
                             (uint8_t)(190 - 120 * far));
            }
        }
    }

    static const Surface glints = {.textured = true, .foggy = false, .blending = Added};
    surface(&glints);
    texture(Ripples);
    for (int row = first_row; row < first_row + 20; ++row) {
        begin_strip(false);
        for (int step = 0; step <= 2; ++step) {
            for (int near = 1; near >= 0; --near) {
                const float down = (float)((row + near) * RowLength);
                const float x = river_middle(down) + (float)(step - 1) * (RiverHalfWidth + 1);
                const float far = clamp(((float)(row + near - first_row) - 1) / 19, 0, 1);
                const int light = (int)(70 * (1 - far));
                colour(light, light, light + light / 4);
                const float drift = time * 0.12f;
                faint_vertex((Point){x, 0.05f, way - down}, (Point){0, 1, 0}, x * 0.11f + 2,
                             (float)((row + near) % 64) * 0.5f + (drift - (float)(int)drift), 255);
            }
        }
    }
}

void draw_rivers(void) {
    for (uint32_t done = 0;;) {
        while (WORD(SLAVE_BOX + BoxRequest) == done) continue;
        done = WORD(SLAVE_BOX + BoxRequest);
        const float way = real_of(WORD(SLAVE_BOX + BoxFirst)), time = real_of(WORD(SLAVE_BOX + BoxSecond));
        const int first_row = (int)(way / RowLength) - RowsBehind;
        const uint32_t place = list_place(done);
        begin_slave_shape(place);
        write_banks(first_row, way, false);
        end_shape();
        begin_slave_shape(place + PartBytes);
        write_banks(first_row, way, true);
        end_shape();
        begin_slave_shape(place + 2 * PartBytes);
        write_water(first_row, way, time);
        end_shape();
        WORD(SLAVE_BOX + BoxDone) = done;
    }
}
