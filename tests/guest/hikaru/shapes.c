/*
 * Writes the command list of each model once, so that drawing it later costs only a call.
 * make_shapes() fills `shapes` with the lists' addresses and must run before the first draw(). The
 * lists contain no place in the world: the caller sets that with place() before draw(). Most
 * models combine outlines spun on a lathe, which carry their own colours, with boxes and strips
 * that take the current colour.
 */
#include "shapes.h"

#include "backdrop.h"
#include "numbers.h"
#include "solids.h"

static ListAddress shapes[Shapes];

void draw(Shape shape) {
    call(shapes[shape]);
}

static void write_any_lantern(uint8_t r, uint8_t g, uint8_t b) {
    static const Surface wood = {.lit = true, .foggy = true, .textured = true};
    // The paper is not lit by the scene, so it keeps its full colour at night and seems to shine
    // by itself. Fog still dims it in the distance.
    static const Surface shining = {.textured = true, .foggy = true};
    texture(Paper);
    surface(&shining);
    polygons(Opaque, 255);
    // Each ring gives a radius, a height and a colour, from the top down. This table cannot be
    // static like the others, because its colours are parameters.
    const Ring sides[] = {
        {0.2f, 0.95f, r, g, b}, {0.38f, 0.75f, r, g, b}, {0.42f, 0.5f, r, g, b}, {0.3f, 0.2f, r, g, b}};
    turn_on_lathe(sides, 4, 10, (Point){0, 0, 0}, 0);
    texture(Grain);
    surface(&wood);
    // The first ring has radius 0, which closes the raft's top with a flat disc.
    static const Ring raft[] = {
        {0.0f, 0.2f, 90, 60, 50}, {0.55f, 0.2f, 90, 60, 50}, {0.55f, 0.02f, 50, 34, 30}};
    turn_on_lathe(raft, 3, 8, (Point){0, 0, 0}, 0);
    static const Ring lid[] = {{0.03f, 1.08f, 50, 30, 30}, {0.22f, 0.94f, 50, 30, 30}};
    turn_on_lathe(lid, 2, 10, (Point){0, 0, 0}, 0);
}

// Cross-sections of the boat, from bow to stern.
static const struct {
    // `width` is half the boat's width, while `edge` and `keel` are the heights of the upper rim
    // and the bottom. The width of 0 at both ends draws the hull together into a stem.
    float z, width, edge, keel;
} stations[] = {{-2.0f, 0, 1.05f, 0.75f},   {-1.5f, 0.34f, 0.72f, 0.1f}, {-0.6f, 0.6f, 0.52f, -0.18f},
                {0.6f, 0.62f, 0.5f, -0.2f}, {1.4f, 0.45f, 0.62f, 0.0f},  {1.8f, 0.25f, 0.85f, 0.4f},
                {1.9f, 0, 0.9f, 0.8f}};
enum { Stations = sizeof stations / sizeof *stations };

// Draws the hull between its cross-sections. Each cross-section curves from the left edge down to the keel
// and up to the right edge.
static void write_hull(bool inside, float thickness, float floor) {
    enum { Across = 6 };
    // The inside is seen from within the boat, so its normals must point the other way to be lit
    // correctly.
    const float outwards = inside ? -1 : 1;
    for (int i = 0; i + 1 < Stations; ++i) {
        begin_strip(!inside);
        for (int j = 0; j <= Across; ++j) {
            // Goes from 0 at the left edge through a quarter turn at the keel to half a turn at
            // the right edge. For the station with edge 0.5 and keel -0.2, the middle step gives
            // 0.5 - 0.7 = -0.2.
            const float turn = (float)j * (PI / Across);
            const Point normal = {-cosine(turn) * outwards, -sine(turn) * outwards, 0};
            // Alternates between this cross-section and the next, which is the zigzag that a strip
            // needs.
            for (int k = i; k < i + 2; ++k) {
                const float width = stations[k].width * (1 - thickness), edge = stations[k].edge;
                const float depth = (edge - stations[k].keel) * (1 - thickness);
                // Points below `floor` are raised to it, which makes a flat floor. The outside
                // passes -1, lower than any keel, and so keeps its full curve.
                const Point at = {-cosine(turn) * width, larger_float(edge - sine(turn) * depth, floor),
                                  stations[k].z};
                vertex(at, normal, (float)j * 0.15f, stations[k].z * 0.4f);
            }
        }
    }
}

// Closes the gap between the outside and the inside of the hull at their upper edges.
static void write_rim(float thickness) {
    for (int side = -1; side <= 1; side += 2) {
        begin_strip(false);
        for (int i = 0; i < Stations; ++i) {
            for (int left = 0; left < 2; ++left) {
                // Picks the point further to the right first on both sides of the boat. That is
                // the outer edge on the right and the inner edge on the left, so both strips face
                // the same way.
                const bool inside = (side > 0) == left;
                const float x = stations[i].width * (inside ? 1 - thickness : 1) * (float)side;
                vertex((Point){x, stations[i].edge, stations[i].z}, (Point){0, 1, 0}, x,
                       stations[i].z * 0.4f);
            }
        }
    }
}

static void write_boat(void) {
    static const Surface wood = {.lit = true, .textured = true, .shine = {60, 60, 60}, .sharpness = 20};
    texture(Grain);
    surface(&wood);
    polygons(Opaque, 255);
    colour(196, 74, 52);
    write_hull(false, 0, -1);
    colour(150, 96, 60);
    write_hull(true, 0.1f, 0.3f);  // with a floor above the water
    // The thickness must match that of the inner hull above, or the rim will not meet it.
    write_rim(0.1f);
    // The boatman, with a straw hat.
    static const Ring robe[] = {{0.1f, 1.22f, 60, 66, 120},
                                {0.24f, 1.05f, 60, 66, 120},
                                {0.3f, 0.6f, 52, 56, 108},
                                {0.42f, 0.15f, 40, 42, 90}};
    turn_on_lathe(robe, 4, 8, (Point){0, 0, 0.5f}, 0);
    // The last ring leads back to the middle at almost the same height, which gives the hat a dark
    // underside.
    static const Ring hat[] = {
        {0.02f, 1.66f, 232, 196, 120}, {0.46f, 1.34f, 214, 170, 96}, {0.02f, 1.36f, 120, 90, 50}};
    turn_on_lathe(hat, 3, 12, (Point){0, 0, 0.5f}, 0);
    // The lantern at the bow hangs from a bent pole.
    colour(70, 44, 36);
    // An upright and an arm that reaches forward over the bow. The lantern hangs just below the
    // arm's end.
    box((Point){-0.03f, 0.6f, -1.55f}, (Point){0.03f, 1.75f, -1.49f});
    box((Point){-0.03f, 1.7f, -1.95f}, (Point){0.03f, 1.76f, -1.49f});
    // No fog here, unlike on the floating lanterns: the boat is always much nearer to the eye than
    // the distance where fog begins.
    static const Surface shining = {.textured = true};
    texture(Paper);
    surface(&shining);
    static const Ring light[] = {{0.1f, 1.68f, 255, 214, 130},
                                 {0.2f, 1.56f, 255, 214, 130},
                                 {0.2f, 1.38f, 255, 190, 100},
                                 {0.1f, 1.26f, 255, 160, 80}};
    // draw_scene() puts a glow at about this place, at a height of 1.47, the middle of these
    // rings. Move both together.
    turn_on_lathe(light, 4, 8, (Point){0, 0, -1.9f}, 0);
}

static void write_oar(void) {
    static const Surface wood = {.lit = true, .textured = true};
    texture(Grain);
    surface(&wood);
    polygons(Opaque, 255);
    colour(190, 140, 90);
    // The origin is the point where the oar rests on the boat's edge, and draw_oar() turns it
    // there. The shaft reaches 0.5 inwards and 0.9 outwards, and the wider blade follows.
    box((Point){-0.5f, -0.03f, -0.03f}, (Point){0.9f, 0.03f, 0.03f});
    box((Point){0.9f, -0.11f, -0.03f}, (Point){1.35f, 0.11f, 0.03f});
}

static void write_rock(void) {
    static const Surface stone = {
        .lit = true, .textured = true, .foggy = true, .shine = {30, 34, 44}, .sharpness = 10};
    texture(Grain);
    surface(&stone);
    polygons(Opaque, 255);
    // The widest ring is at -0.4, below the water, so the rock's open lower end stays out of
    // sight.
    static const Ring rings[] = {{0.05f, 1.25f, 126, 132, 150},
                                 {0.6f, 1.05f, 126, 132, 150},
                                 {1.1f, 0.45f, 100, 104, 124},
                                 {1.35f, -0.4f, 44, 50, 66}};
    turn_on_lathe(rings, 4, 9, (Point){0, 0, 0}, 0.35f);
}

// A red gate over the river, like those in front of shrines.
static void write_gate(void) {
    static const Surface lacquer = {
        .lit = true, .textured = true, .foggy = true, .shine = {120, 100, 90}, .sharpness = 24};
    texture(Grain);
    surface(&lacquer);
    polygons(Opaque, 255);
    for (int i = -1; i <= 1; i += 2) {
        // Two rings at the same height of 1.0 make a step from the red post to a wider, dark base.
        // The base goes down to -1, under the water.
        static const Ring post[] = {{0.42f, 8.6f, 214, 50, 36},
                                    {0.5f, 1.0f, 204, 44, 34},
                                    {0.62f, 1.0f, 40, 34, 40},
                                    {0.62f, -1.0f, 30, 26, 34}};
        // With a radius of 0.62, the posts reach 7.82 from the middle, just within the river's
        // half width of 8.
        turn_on_lathe(post, 4, 10, (Point){(float)i * 7.2f, 0, 0}, 0);
    }
    colour(214, 50, 36);
    // The beams are stacked without gaps: each box begins at the height where the one before it
    // ends, from 6.7 up to 9.6.
    box((Point){-8.6f, 6.7f, -0.25f}, (Point){8.6f, 7.3f, 0.25f});
    box((Point){-0.35f, 7.3f, -0.2f}, (Point){0.35f, 8.6f, 0.2f});
    box((Point){-9.4f, 8.6f, -0.45f}, (Point){9.4f, 9.2f, 0.45f});
    colour(50, 40, 50);
    box((Point){-10, 9.2f, -0.65f}, (Point){10, 9.6f, 0.65f});
}

// This and the next functions only supply arguments, so that they fit the table in make_shapes(),
// whose functions take none.
static void write_lantern(void) {
    write_any_lantern(255, 138, 64);
}
static void write_gold_lantern(void) {
    write_any_lantern(255, 216, 112);
}
static void write_sky_above(void) {
    write_sky(false);
}
static void write_sky_in_water(void) {
    write_sky(true);
}
static void write_hills_above(void) {
    write_hills(false);
}
static void write_hills_in_water(void) {
    write_hills(true);
}

void make_shapes(void) {
    // The indices tie each function to its Shape, whatever the order of the enum. A Shape added
    // without an entry here would leave a null pointer, which the loop would call.
    static void (*const write[Shapes])(void) = {
        [Lantern] = write_lantern,   [GoldLantern] = write_gold_lantern,
        [Boat] = write_boat,         [Oar] = write_oar,
        [Rock] = write_rock,         [Gate] = write_gate,
        [Sky] = write_sky_above,     [SkyInWater] = write_sky_in_water,
        [Hills] = write_hills_above, [HillsInWater] = write_hills_in_water,
    };
    for (Shape shape = 0; shape < Shapes; ++shape) {
        // The address has to be taken when the list begins, because draw() calls it from its first
        // command.
        shapes[shape] = begin_shape();
        write[shape]();
        end_shape();
    }
}
