#include "shapes.h"

#include "numbers.h"

static ListAddress shapes[Shapes];
static bool upside_down;  // as the water shows it

void draw(Shape shape) {
    call(shapes[shape]);
}

// --- Things turned on a lathe: rings from the top to the bottom, each with the colour of what begins there

typedef struct {
    float radius, height;
    uint8_t red, green, blue;
} Ring;

static Point on_ring(const Ring* ring, float turn, float bumps) {
    const float radius =
        ring->radius * (1 + bumps * sine(turn * 3 + ring->height * 5) * cosine(turn * 2 - ring->height * 3));
    return (Point){sine(turn) * radius, ring->height, cosine(turn) * radius};
}

static void turn_on_lathe(const Ring* rings, int count, int sides, Point foot, float bumps) {
    for (int i = 0; i + 1 < count; ++i) {
        const Ring *const upper = &rings[i], *const lower = &rings[i + 1];
        const float rise = upper->height - lower->height, widening = lower->radius - upper->radius;
        const float slope = 1 / square_root(rise * rise + widening * widening);
        begin_strip(false);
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

// --- Boxes, from one corner to the other

static void side(Point corner, Point across, Point down, Point normal) {
    begin_strip(false);
    for (int i = 0; i < 4; ++i) {
        const float x = (float)(i >> 1), y = (float)(i & 1);
        vertex((Point){corner.x + across.x * x + down.x * y, corner.y + across.y * x + down.y * y,
                       corner.z + across.z * x + down.z * y},
               normal, x, y);
    }
}

static void box(Point low, Point high) {
    const Point size = {high.x - low.x, high.y - low.y, high.z - low.z};
    side((Point){low.x, high.y, high.z}, (Point){size.x, 0, 0}, (Point){0, -size.y, 0}, (Point){0, 0, 1});
    side((Point){low.x, high.y, low.z}, (Point){size.x, 0, 0}, (Point){0, 0, size.z}, (Point){0, 1, 0});
    side((Point){low.x, low.y, high.z}, (Point){size.x, 0, 0}, (Point){0, 0, -size.z}, (Point){0, -1, 0});
    side((Point){low.x, high.y, low.z}, (Point){0, 0, size.z}, (Point){0, -size.y, 0}, (Point){-1, 0, 0});
    side((Point){high.x, high.y, high.z}, (Point){0, 0, -size.z}, (Point){0, -size.y, 0}, (Point){1, 0, 0});
}

// --- The shapes

static void make_lantern(int red, int green, int blue) {
    static const Surface wood = {.lit = true, .foggy = true, .textured = true};
    static const Surface shining = {.textured = true, .foggy = true};
    texture(Paper);
    surface(&shining);
    polygons(Opaque, 255);
    const uint8_t r = (uint8_t)red, g = (uint8_t)green, b = (uint8_t)blue;
    const Ring sides[] = {
        {0.2f, 0.95f, r, g, b}, {0.38f, 0.75f, r, g, b}, {0.42f, 0.5f, r, g, b}, {0.3f, 0.2f, r, g, b}};
    turn_on_lathe(sides, 4, 10, (Point){0, 0, 0}, 0);
    texture(Grain);
    surface(&wood);
    static const Ring raft[] = {
        {0.0f, 0.2f, 90, 60, 50}, {0.55f, 0.2f, 90, 60, 50}, {0.55f, 0.02f, 50, 34, 30}};
    turn_on_lathe(raft, 3, 8, (Point){0, 0, 0}, 0);
    static const Ring lid[] = {{0.03f, 1.08f, 50, 30, 30}, {0.22f, 0.94f, 50, 30, 30}};
    turn_on_lathe(lid, 2, 10, (Point){0, 0, 0}, 0);
}

// Stations from bow to stern; at each the hull goes from one edge over the keel to the other.
static void make_hull(bool inside, float thickness) {
    static const struct {
        float z, width, edge, keel;
    } stations[] = {{-2.0f, 0.02f, 1.05f, 0.75f}, {-1.5f, 0.34f, 0.72f, 0.1f}, {-0.6f, 0.6f, 0.52f, -0.18f},
                    {0.6f, 0.62f, 0.5f, -0.2f},   {1.4f, 0.45f, 0.62f, 0.0f},  {1.8f, 0.25f, 0.85f, 0.4f},
                    {1.9f, 0.01f, 0.9f, 0.8f}};
    enum { Stations = sizeof stations / sizeof *stations, Across = 6 };
    const float outwards = inside ? -1 : 1;
    for (int i = 0; i + 1 < Stations; ++i) {
        begin_strip(inside);
        for (int j = 0; j <= Across; ++j) {
            const float turn = (float)j * (PI / Across);
            const Point normal = {-cosine(turn) * outwards, -sine(turn) * outwards, 0};
            for (int k = i; k < i + 2; ++k) {
                const float width = stations[k].width * (1 - thickness), edge = stations[k].edge;
                const float depth = (edge - stations[k].keel) * (1 - thickness);
                const Point at = {-cosine(turn) * width, edge - sine(turn) * depth, stations[k].z};
                vertex(at, normal, (float)j * 0.15f, stations[k].z * 0.4f);
            }
        }
    }
}

static void make_boat(void) {
    static const Surface wood = {.lit = true, .textured = true, .shine = {60, 60, 60}, .sharpness = 20};
    texture(Grain);
    surface(&wood);
    polygons(Opaque, 255);
    colour(196, 74, 52);
    make_hull(false, 0);
    colour(150, 96, 60);
    make_hull(true, 0.1f);
    // Who steers it, with a straw hat.
    static const Ring robe[] = {{0.1f, 1.22f, 60, 66, 120},
                                {0.24f, 1.05f, 60, 66, 120},
                                {0.3f, 0.6f, 52, 56, 108},
                                {0.42f, 0.15f, 40, 42, 90}};
    turn_on_lathe(robe, 4, 8, (Point){0, 0, 0.5f}, 0);
    static const Ring hat[] = {
        {0.02f, 1.66f, 232, 196, 120}, {0.46f, 1.34f, 214, 170, 96}, {0.02f, 1.36f, 120, 90, 50}};
    turn_on_lathe(hat, 3, 12, (Point){0, 0, 0.5f}, 0);
    // The lantern at the bow hangs from a bent pole.
    colour(70, 44, 36);
    box((Point){-0.03f, 0.6f, -1.55f}, (Point){0.03f, 1.75f, -1.49f});
    box((Point){-0.03f, 1.7f, -1.95f}, (Point){0.03f, 1.76f, -1.49f});
    static const Surface shining = {.textured = true};
    texture(Paper);
    surface(&shining);
    static const Ring light[] = {{0.1f, 1.68f, 255, 214, 130},
                                 {0.2f, 1.56f, 255, 214, 130},
                                 {0.2f, 1.38f, 255, 190, 100},
                                 {0.1f, 1.26f, 255, 160, 80}};
    turn_on_lathe(light, 4, 8, (Point){0, 0, -1.9f}, 0);
}

static void make_rock(void) {
    static const Surface stone = {
        .lit = true, .textured = true, .foggy = true, .shine = {90, 100, 120}, .sharpness = 14};
    texture(Grain);
    surface(&stone);
    polygons(Opaque, 255);
    static const Ring rings[] = {{0.05f, 1.25f, 126, 132, 150},
                                 {0.6f, 1.05f, 126, 132, 150},
                                 {1.1f, 0.45f, 100, 104, 124},
                                 {1.35f, -0.4f, 44, 50, 66}};
    turn_on_lathe(rings, 4, 9, (Point){0, 0, 0}, 0.35f);
}

// A red gate over the river, as they stand before shrines.
static void make_gate(void) {
    static const Surface lacquer = {
        .lit = true, .textured = true, .foggy = true, .shine = {120, 100, 90}, .sharpness = 24};
    texture(Grain);
    surface(&lacquer);
    polygons(Opaque, 255);
    for (int i = -1; i <= 1; i += 2) {
        static const Ring post[] = {{0.42f, 8.6f, 214, 50, 36},
                                    {0.5f, 1.0f, 204, 44, 34},
                                    {0.62f, 1.0f, 40, 34, 40},
                                    {0.62f, -1.0f, 30, 26, 34}};
        turn_on_lathe(post, 4, 10, (Point){(float)i * 7.2f, 0, 0}, 0);
    }
    colour(214, 50, 36);
    box((Point){-8.6f, 6.7f, -0.25f}, (Point){8.6f, 7.3f, 0.25f});
    box((Point){-0.35f, 7.3f, -0.2f}, (Point){0.35f, 8.6f, 0.2f});
    box((Point){-9.4f, 8.6f, -0.45f}, (Point){9.4f, 9.2f, 0.45f});
    colour(50, 40, 50);
    box((Point){-10, 9.2f, -0.65f}, (Point){10, 9.6f, 0.65f});
}

// --- What is far away, around the eye. It is drawn first and covers nothing.

static float ridge(float at, float seed) {
    return sine(at * 3 + seed) * 0.5f + sine(at * 7.3f + seed * 2) * 0.28f +
           absolute(sine(at * 17 + seed * 3)) * 0.2f;
}

static void make_hills(void) {
    static const Surface flat = {0};
    surface(&flat);
    polygons(Background, 255);
    static const struct {
        float height, rough, seed;
        uint8_t top[3], foot[3];
    } ranges[] = {{15, 6, 1.0f, {92, 62, 124}, {190, 104, 120}}, {8, 4, 4.0f, {52, 40, 92}, {110, 66, 106}}};
    for (int i = 0; i < 2; ++i) {
        begin_strip(upside_down);
        for (int column = 0; column <= 64; ++column) {
            const float x = (float)(column - 32) * 5;
            colour(ranges[i].top[0], ranges[i].top[1], ranges[i].top[2]);
            vertex((Point){x, ranges[i].height + ranges[i].rough * ridge(x * 0.02f, ranges[i].seed), -170},
                   (Point){0, 0, 1}, 0, 0);
            colour(ranges[i].foot[0], ranges[i].foot[1], ranges[i].foot[2]);
            vertex((Point){x, -1, -170}, (Point){0, 0, 1}, 0, 0);
        }
    }
}

static void make_sky(void) {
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
    for (int i = 0; i + 1 < (int)(sizeof bands / sizeof *bands); ++i) {
        begin_strip(upside_down);
        for (int x = -200; x <= 200; x += 400) {
            for (int k = 0; k < 2; ++k) {
                colour(bands[i + k].red, bands[i + k].green, bands[i + k].blue);
                vertex((Point){(float)x, bands[i + k].height, -180}, (Point){0, 0, 1}, 0, 0);
            }
        }
    }
    surface(&light);
    texture(Glow);
    uint32_t place = 7;
    for (int star = 0; star < 90; ++star) {
        const float x = (float)(next_random(&place) % 360) - 180,
                    y = 40 + (float)(next_random(&place) % 1200) / 10;
        const int bright = 90 + (int)(next_random(&place) % 160);
        colour(bright, bright, 255);
        draw_card((Point){x, y, -179}, 1.0f, 1.0f);
    }
    colour(120, 100, 140);
    draw_card((Point){46, 58, -178}, 74, 74);
    surface(&disc);
    texture(Moon);
    colour(255, 240, 214);
    draw_card((Point){46, 58, -177}, 17, 17);
}

void draw_card(Point middle, float width, float height) {
    begin_strip(upside_down);
    for (int i = 0; i < 4; ++i) {
        const float u = (float)(i >> 1), v = (float)(i & 1);
        vertex((Point){middle.x + (u - 0.5f) * width, middle.y + (0.5f - v) * height, middle.z},
               (Point){0, 0, 1}, u, v);
    }
}

static void make(Shape shape, void (*write)(void)) {
    shapes[shape] = begin_shape();
    write();
    end_shape();
}

static void make_plain_lantern(void) {
    make_lantern(255, 150, 72);
}
static void make_gold_lantern(void) {
    make_lantern(255, 226, 150);
}

void make_shapes(void) {
    make(Lantern, make_plain_lantern);
    make(GoldLantern, make_gold_lantern);
    make(Boat, make_boat);
    make(Rock, make_rock);
    make(Gate, make_gate);
    make(Hills, make_hills);
    make(Sky, make_sky);
    upside_down = true;
    make(HillsInWater, make_hills);
    make(SkyInWater, make_sky);
    upside_down = false;
}
