/*
 * Builds the command list for one picture of the game from a Scene that it only reads. The world
 * moves past the boat: the boat stays at z = 0, and what lies ahead has a negative z. draw_scene()
 * sets up the camera, starts the slave on the river, and draws the lights and backdrop while the
 * slave works. It then waits for the river's lists, and draws the banks, the things, the boat, the
 * water and finally the glows, in that order.
 */
#include "scene.h"

#include "numbers.h"
#include "river.h"
#include "shapes.h"
#include "solids.h"

static const View view = {.focal = 520,
                          .near = 0.5f,
                          .fog_from = 45,
                          .fog_to = 165,
                          .fog = {122, 76, 112},
                          .ambient = {64, 56, 92}};
static const Matrix unmoved = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}, {0, 0, 0}};

static float dot(Point a, Point b) {
    return a.x * b.x + a.y * b.y + a.z * b.z;
}

// Returns the view from `eye`, turned to the right by `aside` and upwards by `up`, in radians.
static Matrix seen_from(Point eye, float aside, float up) {
    // `back` points from the scene towards the eye, opposite to the direction of view. With both
    // angles 0, the axes are the world's own: right (1, 0, 0), top (0, 1, 0), back (0, 0, 1).
    const Point back = {-sine(aside) * cosine(up), -sine(up), cosine(aside) * cosine(up)};
    const Point right = {cosine(aside), 0, sine(aside)};
    const Point top = {back.y * right.z - back.z * right.y, back.z * right.x - back.x * right.z,
                       back.x * right.y - back.y * right.x};
    // This is the inverse of the camera's placement. The axes are stored transposed, which inverts
    // a rotation, and the origin is chosen so that the eye itself lands on 0, 0, 0.
    return (Matrix){{right.x, top.x, back.x},
                    {right.y, top.y, back.y},
                    {right.z, top.z, back.z},
                    {-dot(eye, right), -dot(eye, top), -dot(eye, back)}};
}

// Rotates only and ignores the origin, so it suits directions and axes. Places need moved().
static Point turned(const Matrix* m, Point p) {
    return (Point){p.x * m->right.x + p.y * m->up.x + p.z * m->back.x,
                   p.x * m->right.y + p.y * m->up.y + p.z * m->back.y,
                   p.x * m->right.z + p.y * m->up.z + p.z * m->back.z};
}

static Point moved(const Matrix* m, Point p) {
    const Point t = turned(m, p);
    return (Point){t.x + m->origin.x, t.y + m->origin.y, t.z + m->origin.z};
}

// Leans around z first, then turns around y. A positive lean raises the +x side. A positive turn
// swings the -z end, where the boat has its bow, towards -x.
static Matrix standing(float x, float y, float z, float turn, float lean) {
    return (Matrix){{cosine(turn) * cosine(lean), sine(lean), -sine(turn)},
                    {-sine(lean) * cosine(turn), cosine(lean), sine(lean) * sine(turn)},
                    {sine(turn), 0, cosine(turn)},
                    {x, y, z}};
}

static void glow(Point middle, float size, int red, int green, int blue) {
    colour(red, green, blue);
    draw_card(middle, size, false);
}

// Draws the glow of a light above the river. Any part of the glow that would be under water is drawn on the
// surface instead.
static void draw_light_over_water(Point middle, float size, Point eye) {
    static const float water = 0.06f;
    const float top = middle.y + size / 2, bottom = middle.y - size / 2;
    if (bottom >= water) return draw_card(middle, size, false);
    // The three rows are the card's top, the waterline at the light, and the point on the water
    // where the line from the eye to the card's bottom meets the surface. The glow therefore looks
    // unbroken from the eye. With the eye at 3.6 and the bottom at -1.1, `away` is 3.54 / 4.7,
    // about 0.75. The eye must be above the water.
    const struct {
        float y, v, away;  // `away`: 0 at the eye, 1 at the light
    } rows[] = {
        {top, 0, 1}, {water, (top - water) / size, 1}, {water, 1, (eye.y - water) / (eye.y - bottom)}};
    begin_strip(false);
    for (int i = 0; i < 3; ++i) {
        for (int left = 0; left < 2; ++left) {
            const float u = (float)(1 - left);
            const float x = middle.x + (u - 0.5f) * size;
            vertex((Point){mix(eye.x, x, rows[i].away), rows[i].y, mix(eye.z, middle.z, rows[i].away)},
                   (Point){0, 0, 1}, u, rows[i].v);
        }
    }
}

// Caught lanterns fly up into the sky.
static Point place_of(const Thing* thing, const Scene* s) {
    // A floating lantern bobs by 0.05, and its `way` shifts the phase so that neighbours do not
    // bob together. A caught one climbs 5.5 for each unit of `gone`.
    const float height = thing->gone > 0 ? thing->gone * 5.5f : 0.05f * sine(s->time * 2 + thing->way);
    return (Point){thing->aside, is_lantern(thing) ? height : 0, s->way - thing->way};
}

static void draw_thing(const Thing* thing, const Scene* s) {
    static const Shape shapes[] = {[FloatingLantern] = Lantern,
                                   [FloatingGoldLantern] = GoldLantern,
                                   [FloatingRock] = Rock,
                                   [StandingGate] = Gate};
    if (thing->kind == Nothing) return;
    const Point at = place_of(thing, s);
    const float spin = is_lantern(thing) ? thing->gone * 3 : 0;
    // Using `aside` as an angle gives things different orientations without storing one. A gate
    // must stay square to the river.
    const Matrix matrix =
        standing(at.x, at.y, at.z, thing->kind == StandingGate ? 0 : thing->aside + spin, 0);
    place(&matrix);
    draw(shapes[thing->kind]);
}

static void light_thing(const Thing* thing, const Scene* s, Point eye) {
    if (!is_lantern(thing)) return;
    const Point at = place_of(thing, s);
    // The surface for lights has no fog of its own, so the glow is dimmed here over the same
    // range. At a distance of 105, halfway between 45 and 165, an uncaught lantern gets 75 of its
    // 150.
    const float in_mist = clamp((eye.z - at.z - view.fog_from) / (view.fog_to - view.fog_from), 0, 1);
    const int light = (int)(clamp(1.4f - thing->gone * 0.45f, 0, 1) * (1 - in_mist) * 150),
              gold = thing->kind == FloatingGoldLantern;
    colour(light, light * (gold ? 11 : 8) / 15, light * (gold ? 7 : 3) / 15);
    draw_light_over_water((Point){at.x, at.y + 0.6f, at.z}, (gold ? 5.2f : 3.4f) + thing->gone, eye);
    // The reflection weakens as the lantern rises, and is gone at a height of 4.
    const int in_water = (int)((float)light * clamp(1 - at.y * 0.25f, 0, 1));
    glow((Point){at.x, -at.y - 0.7f, at.z}, 2.6f, in_water * 2 / 3, in_water * 2 / 5, in_water / 6);
}

// The moon, the lantern at the bow, and the two nearest floating lanterns.
static void light_scene(const Scene* s, const Matrix* camera) {
    // Zeroed first, because the loop below stops early when there are too few lanterns ahead.
    Light lights[Lights] = {0};
    // The moon has a direction but no place, so only the camera's rotation applies to it. The
    // lanterns are places and go through moved().
    lights[0] = (Light){turned(camera, (Point){0.45f, 0.6f, -0.35f}), 0, 0.42f, 0.46f, 0.8f};
    const float f = s->flame;
    lights[1] = (Light){moved(camera, (Point){s->aside, 1.6f, -2.2f}), 13, 1.5f * f, 0.95f * f, 0.4f * f};
    // Starts 4 behind the boat, so that a lantern just passed still shines on it. Each search
    // continues from the lantern found before.
    float way = s->way - 4;
    for (int i = 2; i < Lights; ++i) {
        const Thing* const lantern = next_lantern(s->things, s->count, way);
        if (!lantern) break;
        way = lantern->way;
        lights[i] = (Light){moved(camera, (Point){lantern->aside, 1.2f, s->way - way}), 11, 1.3f, 0.7f, 0.3f};
    }
    use_lights(lights);
}

// The sky and the hills move along with the eye, and are mirrored in the water.
static void draw_far_away(Point eye) {
    Matrix at = unmoved;
    // Following the eye in x and z means the backdrop never comes closer. The height stays 0, so
    // the horizon does not move with the eye.
    at.origin = (Point){eye.x, 0, eye.z};
    place(&at);
    draw(Sky);
    draw(Hills);
    // Negating the up axis flips the shapes about y = 0.
    at.up.y = -1;
    place(&at);
    draw(SkyInWater);
    draw(HillsInWater);
}

static Matrix boat_place(const Scene* s) {
    const float bob = 0.06f * sine(s->time * 1.9f) - 0.02f;
    // `heading` is positive to the right, but a positive turn in standing() swings the bow to the
    // left, hence the minus sign.
    return standing(s->aside, bob, 0, -s->heading, -s->lean * 0.22f + s->rock);
}

// The oar turns on the boat's edge: backward through the water, and forward through the air.
static void draw_oar(const Matrix* boat, float stroke) {
    const float way = stroke * 2 * PI;
    // In the first half of a stroke the turn goes from 0.6 to -0.6, which sweeps the blade from
    // front to back. Meanwhile the lean dips to -0.5 and puts the blade into the water. In the
    // second half the lean rises to 0 and the blade returns.
    const Matrix oar = standing(0.55f, 0.62f, 0.2f, 0.6f * cosine(way), -0.25f - 0.25f * sine(way));
    // Combines the two placements, so that the oar follows the boat's tilt: its axes are only
    // rotated, and its origin is also shifted.
    place(&(Matrix){turned(boat, oar.right), turned(boat, oar.up), turned(boat, oar.back),
                    moved(boat, oar.origin)});
    draw(Oar);
}

static void draw_lights(const Scene* s, Point eye, Point bow_lantern) {
    static const Surface light = {.textured = true, .blending = Added};
    surface(&light);
    texture(Glow);
    polygons(Translucent, 255);
    glow(bow_lantern, 2.6f * s->flame, 170, 104, 46);
    for (int i = 0; i < s->count; ++i) light_thing(&s->things[i], s, eye);
    // The same seed in every picture gives each lantern the same numbers again, so it rises
    // smoothly instead of jumping about.
    uint32_t places = 5;
    for (int i = 0; i < s->rising; ++i) {
        const float x = s->aside - 30 + (float)(next_random(&places) % 600) / 10;
        const float z = -12 - (float)(next_random(&places) % 700) / 10;
        // Each lantern starts up to 5 seconds late. With `risen` 3 and `late` 1, it is at a height
        // of 4.4. The numbers are drawn even for a lantern that has not started, which keeps the
        // later ones in step.
        const float late = (float)(next_random(&places) % 100) / 20, y = (s->risen - late) * 2.2f;
        if (y > 0) glow((Point){x + sine(s->time * 0.7f + x), y, z}, 2.2f, 230, 130, 56);
    }
}

void draw_scene(const Scene* s) {
    // The eye follows the boat, and looks where the river goes.
    const Point eye = {mix(s->aside, river_middle(s->way + 10), 0.2f), 3.6f + 1.2f * s->look_up, 7.5f};
    // Aims at the river's middle 40 ahead. The quotient serves directly as a small angle: an
    // offset of 6 gives 0.1 radians.
    const float heading = (river_middle(s->way + 40) - eye.x) / 60;
    const Matrix camera = seen_from(eye, heading, mix(-0.17f, 0.08f, s->look_up));

    const Matrix boat = boat_place(s);

    // Asked before anything else, so that the slave works while the master writes the sky and the
    // hills.
    ask_for_river(&(RiverView){s->way, s->time});
    begin_list();
    use_view(&view);
    place_camera(&camera);
    light_scene(s, &camera);
    draw_far_away(eye);

    // The river's lists may only be called once the slave has finished them, so the wait comes as
    // late as possible.
    const River river = wait_for_river();
    place(&unmoved);
    call(river.banks);
    call(river.mirrored_banks);
    for (int i = 0; i < s->count; ++i) draw_thing(&s->things[i], s);
    place(&boat);
    draw(Boat);
    draw_oar(&boat, s->stroke);
    place(&unmoved);
    call(river.water);
    // The glows come last because they are added to the colours already in the picture.
    draw_lights(s, eye, moved(&boat, (Point){0, 1.47f, -1.8f}));
}
