/*
 * Moves the eye along a winding road and draws what it sees. drive changes only the distance along
 * the road and the distance from its middle. In each frame, draw_road first lets look_ahead turn
 * these two into the segment ends, the first segment and the heading, which the other drawing
 * functions then read. The course is computed from segment numbers alone, so no map is stored, and
 * every cabinet has the same road.
 */
#include "scene.h"

#include "drawing.h"

enum { SegmentLength = 512, SegmentsSeen = 22 };
enum { RoadHalf = 500, GrassWidth = 4500, EyeHeight = 230, CarAhead = 560 };
enum { BackdropDistance = 15000 };

static uint32_t way;   // the eye's distance along the road
static int16_t aside;  // the eye's distance from the road's middle

// Small steering values below 8 have no effect, because the division drops them. `aside` stays
// within 400 of the middle, 100 inside the road's edge. `speed` must not be negative, since it is
// converted to an unsigned number.
void drive(int16_t steer, int16_t speed) {
    way += (uint16_t)speed;
    aside = (int16_t)(aside + steer / 8);
    if (aside > RoadHalf - 100) aside = RoadHalf - 100;
    if (aside < 100 - RoadHalf) aside = 100 - RoadHalf;
}
uint8_t place_across_road(void) {
    // With `aside` from -400 to 400 this gives 12 to 112, which fits the link's 7 bits. draw_road
    // reverses it with a loss of less than 8 units: 0 becomes 62 and comes back as -4.
    return (uint8_t)((aside + RoadHalf) / 8);
}

// --- The course of the road

static int16_t course_x(uint16_t segment) {
    // The road swings about 2048 units to each side. The angle wraps at a full turn, which takes
    // about 79 segments.
    return (int16_t)(sine((uint16_t)(segment * 0x340)) / 8);
}
static int16_t course_y(uint16_t segment) {
    return (int16_t)(sine((uint16_t)(segment * 0x7A0)) / 64);
}
static int16_t between(int16_t from, int16_t to, int16_t part) {  // `part`: how far along a segment
    // The shift by 9 divides by SegmentLength, so the two must change together. From 100 to 300
    // with part 256 gives 200.
    return (int16_t)(from + (((int32_t)(int16_t)(to - from) * part) >> 9));
}

// Where the road's segments meet. The positions are relative to the eye, but the axes do not turn with it.
static Vector ends[SegmentsSeen + 1];
static uint16_t first_segment, heading;

static void look_ahead(void) {
    first_segment = (uint16_t)(way / SegmentLength);
    const int16_t part = (int16_t)(way % SegmentLength);
    const int16_t x0 = course_x(first_segment), x1 = course_x((uint16_t)(first_segment + 1));
    const int16_t eye_x = (int16_t)(between(x0, x1, part) + aside);
    const int16_t eye_y =
        (int16_t)(between(course_y(first_segment), course_y((uint16_t)(first_segment + 1)), part) +
                  EyeHeight);
    const int16_t x2 = course_x((uint16_t)(first_segment + 2));
    // Turns sideways movement per segment into an angle. For small angles, one unit in 512 is
    // about 20 of the 65536 steps of a turn. Blending this segment's bend with the next one's
    // keeps the heading from jumping where segments meet.
    heading = (uint16_t)(between((int16_t)(x1 - x0), (int16_t)(x2 - x1), part) * 20);
    for (uint16_t i = 0; i <= SegmentsSeen; ++i) {
        ends[i].x = (int16_t)(course_x((uint16_t)(first_segment + i)) - eye_x);
        ends[i].y = (int16_t)(course_y((uint16_t)(first_segment + i)) - eye_y);
        // The first end is level with the eye or behind it. At way 1300, the first segment is 2
        // and `part` is 276, so the first two ends are at -276 and 236.
        ends[i].z = (int16_t)((int16_t)(i * SegmentLength) - part);
    }
}

static int16_t times(int16_t a, int16_t b) {
    return (int16_t)(((int32_t)a * b) >> 14);
}

// Draws a model turned by `angle`. Skips models that are behind the eye or very close to it.
static void put_model(ModelNumber number, Vector from_eye, uint16_t angle) {
    // turned_view needs the model's origin in the eye's own axes, so the position is turned by the
    // heading here, with the same vectors that turned_view uses.
    const int16_t across = sine(heading + 0x4000), away = sine(heading);
    const Vector seen = {(int16_t)(times(from_eye.x, across) - times(from_eye.z, away)), from_eye.y,
                         (int16_t)(times(from_eye.x, away) + times(from_eye.z, across))};
    if (seen.z < 150) return;
    turned_view(heading + angle, seen);
    model(number);
}

// Returns the point of the road at these distances from the eye and from the road's middle.
static Vector on_road(int16_t ahead, int16_t from_middle) {
    // Finds the segment that contains `ahead`, and stops at the last one so that ends[i + 1]
    // exists. With ends at 236 and 748, a distance of 560 gives segment 1 and part 324.
    int16_t i = 0;
    while (i + 1 < SegmentsSeen && ends[i + 1].z < ahead) ++i;
    const int16_t part = (int16_t)(ahead - ends[i].z);
    return (Vector){(int16_t)(between(ends[i].x, ends[i + 1].x, part) + from_middle),
                    between(ends[i].y, ends[i + 1].y, part), ahead};
}

static void draw_backdrop(void) {
    // The backdrop is farther away than everything else.
    enum { Half = 16000, Height = 8200 };
    flat_view(BackdropDistance);
    // Sky and ground meet at y = -100, slightly below the middle of the picture. The view is flat,
    // so the horizon stays still while the road turns. A width of 32000 still fits in 16 bits.
    piece(SkyColours | InFront, Sky, (Vector){-Half, Height, 0}, (Vector){2 * Half, 0, 0},
          (Vector){0, -Height - 100, 0});
    piece(GrassColours | InFront, Plain, (Vector){-Half, -100, 0}, (Vector){2 * Half, 0, 0},
          (Vector){0, -Height, 0});
}

static void draw_segment(uint16_t i) {
    const Vector far = ends[i + 1];
    // The pieces begin at the far end and run towards the eye. Neighbouring segments use the same
    // end point, so the road has no gaps.
    const Vector down = {(int16_t)(ends[i].x - far.x), (int16_t)(ends[i].y - far.y), -SegmentLength};
    piece(RoadColours, Road, (Vector){(int16_t)(far.x - RoadHalf), far.y, far.z},
          (Vector){2 * RoadHalf, 0, 0}, down);
    piece(GrassColours, Grass, (Vector){(int16_t)(far.x - RoadHalf - GrassWidth), far.y, far.z},
          (Vector){GrassWidth, 0, 0}, down);
    piece(GrassColours, Grass, (Vector){(int16_t)(far.x + RoadHalf), far.y, far.z},
          (Vector){GrassWidth, 0, 0}, down);
}

static void draw_things(uint16_t i) {
    // Things depend on the segment's number in the world, not on `i`, so they stay in place as the
    // eye moves on. Segment 48 has trees and a fence but no gate; segment 44 has only a gate.
    const uint16_t segment = (uint16_t)(first_segment + i);
    const Vector at = ends[i];
    if (segment % 32 == 12) put_model(GateModel, at, 0);
    if (segment % 3 == 0) {
        put_model(TreeModel, (Vector){(int16_t)(at.x - 900), at.y, at.z}, (uint16_t)(segment * 0x1234));
        put_model(TreeModel, (Vector){(int16_t)(at.x + 1100), at.y, at.z}, (uint16_t)(segment * 0x2345));
    }
    if (segment % 16 < 5) put_model(FenceModel, (Vector){(int16_t)(at.x + 600), at.y, at.z}, 0);
}

static void draw_car(ModelNumber number, int16_t ahead, int16_t from_middle) {
    // put_model adds the heading, so this angle cancels it.
    put_model(number, on_road(ahead, from_middle), (uint16_t)-heading);  // seen from behind
}

void draw_road(bool with_other, uint8_t other_place) {
    look_ahead();
    draw_backdrop();
    // The segments rely on this view. put_model replaces it for each model, so all segments must
    // be drawn before the first model.
    turned_view(heading, (Vector){0, 0, 0});
    for (uint16_t i = 0; i < SegmentsSeen; ++i) draw_segment(i);
    for (uint16_t i = 0; i < SegmentsSeen; ++i) draw_things(i);
    if (with_other) draw_car(OtherCarModel, 2 * CarAhead, (int16_t)(other_place * 8 - RoadHalf));
    draw_car(CarModel, CarAhead, aside);
}
