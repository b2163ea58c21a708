/*
 * Draws pictures of game pads, one function for each family, and keeps each finished picture for
 * later calls. pad_picture() turns a kind into a family, picks the function at that place in its
 * table and stores the result under the kind. Each function builds a PadSketch, adds the triggers
 * and shoulders, then the body, then the controls, and returns picture(). X is written relative to
 * the pad's middle, while y is absolute and grows downwards. PadSketch's own drawing methods add
 * the middle to x themselves, but paths for the methods inherited from DeviceSketch have to go
 * through there() first.
 */
#include <algorithm>
#include <map>

#include "host/ui/controls/devices/device_sketch.h"

namespace ivra {

namespace {

// SDL's numbers for buttons and axes.
enum Button : uint8_t { South, East, West, North, Back, Guide, Start, LeftShoulder = 9, RightShoulder, Up };
// Axes have their own numbering, so 4 is LeftTrigger here and Back in Button. An index means
// nothing without the Kind that is passed along with it.
enum Axis : uint8_t { LeftTrigger = 4, RightTrigger };

// X coordinates are relative to the middle of the pad. Functions that draw a pair of parts, such as
// triggers(), need only the outline of the right part.
class PadSketch : public DeviceSketch {
public:
    // The middle is derived from the bounds, so changing the left or right bound shifts the whole
    // drawing. For generic_pad() it is (31.71 + 608.29) / 2 = 320, and the body, which reaches
    // 288.3 to each side, covers x from 31.7 to 608.3.
    PadSketch(int kind, const Box& bounds)
        : DeviceSketch(bounds), kind_(kind), middle_((bounds.min.x + bounds.max.x) / 2) {}

    // Call this exactly once for each path. button(), triggers(), shoulders() and details() do it
    // for their arguments, so a path that has already been through here would end up too far to
    // the right by middle_.
    Path there(Path path) const { return moved(std::move(path), {middle_, 0}); }
    ImVec2 there(const ImVec2& point) const { return {point.x + middle_, point.y}; }

    // The outline is mirrored while x = 0 is still the middle, and moved afterwards. With a middle
    // of 320, a right point at x = 82 goes to 402 and its mirror image to -82 + 320 = 238. Moving
    // first would put the left part outside the picture.
    void triggers(const Path& right, float travel = 0) {
        part({.kind = Kind::Trigger, .index = LeftTrigger, .travel = travel}, there(reflected(right)));
        part({.kind = Kind::Trigger, .index = RightTrigger, .travel = travel}, there(right));
    }
    // Mirrors like triggers(), but these parts are buttons, because SDL reports shoulders as
    // pressed or not and triggers as axes.
    void shoulders(const Path& right, float travel = 0) {
        part({.kind = Kind::Button, .index = LeftShoulder, .travel = travel}, there(reflected(right)));
        part({.kind = Kind::Button, .index = RightShoulder, .travel = travel}, there(right));
    }
    // Calls of mark() and part_detail() that belong to this button have to come right after it,
    // because they are given no index.
    void button(uint8_t index, const Path& surface, bool shrinks = false) {
        part({.kind = Kind::Button, .index = index, .shrinks = shrinks}, there(surface));
    }

    // is_closed has to fit the path: true for a full outline such as an ellipse, false for an open
    // curve, whose ends must not be joined.
    void details(const Path& right, bool is_closed = false) {
        detail(there(reflected(right)), is_closed);
        detail(there(right), is_closed);
    }

    // distance runs from the middle of the group to the middle of a button, so the group reaches
    // distance + radius to each side, or 38 + 19 = 57 in generic_pad(). Neighbours are about 1.41
    // * distance apart. This must stay above 2 * radius, or they would overlap; in generic_pad()
    // it is 53.7 against 38.
    struct FaceButtons {
        ImVec2 middle;
        float distance, radius;
        bool shrinks = false;
    };
    void face(const FaceButtons& face) {
        // The place in this list is also the button's number, so the order has to stay South,
        // East, West, North. With the middle at {136, 178} and a distance of 38, South is at {136,
        // 216} and North at {136, 140}.
        constexpr ImVec2 ways[] = {{0, 1}, {1, 0}, {-1, 0}, {0, -1}};
        for (uint8_t i = 0; i < 4; ++i) {
            button(i,
                   ellipse(
                       {face.middle.x + face.distance * ways[i].x, face.middle.y + face.distance * ways[i].y},
                       face.radius),
                   face.shrinks);
            // The label depends on the kind of pad as well as the button, and its size follows the
            // radius: 19 gives 19.95.
            mark(pad_button_label(kind_, i), 1.05f * face.radius);
        }
    }

    // well and cap are radii around the same middle. cap has to be the smaller one, or it would
    // hide the well.
    struct StickShape {
        ImVec2 middle;
        float well, cap, travel;
    };
    void stick(uint8_t index, const StickShape& stick, bool has_ring = false) {
        // The middle is shifted here once for all three circles, so the ellipses below must not go
        // through there() again.
        const ImVec2 middle = there(stick.middle);
        // With a ring, the well is a part of its own that carries the stick's index. Otherwise it
        // is only a hollow without an index.
        if (has_ring)
            part({.kind = Kind::StickRing, .index = index}, ellipse(middle, stick.well));
        else
            hollow(ellipse(middle, stick.well));
        part({.kind = Kind::Stick, .index = index, .travel = stick.travel}, ellipse(middle, stick.cap));
        part_detail(ellipse(middle, 0.72f * stick.cap));
    }

    // Only the first number is passed, because SDL numbers the directions in a row: Up is 11, and
    // down, left and right are 12 to 14.
    void directions(const ImVec2& middle, float reach, float width) {
        cross({.middle = there(middle), .reach = reach, .width = width, .first_index = Up});
    }

private:
    const int kind_;
    const float middle_;
};

DevicePicture generic_pad(int kind) {
    PadSketch pad(kind, {{31.71f, -24}, {608.29f, 399.81f}});
    // The top of this outline, y = -24, is also the top of the bounds. The trigger ends at y = 38,
    // just below the shoulder's upper edge at 36, and the shoulder ends at 50, just below the
    // body's upper edge at 48. These overlaps of 2 keep gaps from showing between the parts.
    pad.triggers(rounded({{{82, -18}, {120, -24}, {160, -24}, {174, 10}, {174, 38}, {80, 38}}}, 14), 5);
    pad.shoulders(rounded({{{72, 50}, {76, 36}, {176, 36}, {182, 50}}}, 5), 2);
    // smooth_both() gets only the right half, from the top middle to the bottom middle. The first
    // and last points need x = 0, where the two halves meet. The largest x, 288.3, and the largest
    // y, 399.8, match the bounds above, so change them together. The other sketches follow the
    // same rules.
    pad.body(pad.there(smooth_both({{0, 62},
                                    {58, 62},
                                    {84, 48},
                                    {200, 48},
                                    {252, 74},
                                    {274, 170},
                                    {288.3f, 280},
                                    {288.3f, 352},
                                    {270, 399.8f},
                                    {216, 399.8f},
                                    {188, 352},
                                    {150, 302},
                                    {96, 304},
                                    {0, 304}})));
    pad.directions({-136, 178}, 52, 34);
    pad.face({.middle = {136, 178}, .distance = 38, .radius = 19, .shrinks = true});
    pad.stick(0, {.middle = {-68, 248}, .well = 44, .cap = 27, .travel = 16}, true);
    pad.stick(1, {.middle = {68, 248}, .well = 44, .cap = 27, .travel = 16}, true);
    // capsule() takes the middle and the full size, so this one covers x from -62 to -30.
    pad.button(Back, capsule({-46, 134}, {32, 14}), true);
    pad.button(Start, capsule({46, 134}, {32, 14}), true);
    pad.button(Guide, ellipse({0, 196}, 17.9f));
    return pad.picture();
}

DevicePicture xbox_360_pad(int kind) {
    PadSketch pad(kind, {{1.25f, -51}, {998.77f, 617.21f}});
    pad.triggers(rounded({{{196, -20}, {236, -51}, {306, -51}, {346, -10}, {352, 52}, {194, 46}}}, 24));
    pad.shoulders(rounded({{{120, 74}, {150, 34}, {330, 34}, {396, 92}, {380, 130}, {130, 110}}}, 26));
    pad.body(pad.there(smooth_both({{0, 86},
                                    {100, 86},
                                    {200, 62},
                                    {330, 62},
                                    {410, 130},
                                    {462, 280},
                                    {498.7f, 420},
                                    {498.7f, 560},
                                    {440, 617.2f},
                                    {370, 617.2f},
                                    {300, 540},
                                    {220, 452},
                                    {100, 446},
                                    {0, 446}})));
    pad.details(curve({112, 90}, {150, 120}, {168, 180}, {150, 250}));
    // The radius of 84 leaves room around the cross, which has the same middle and a reach of 66.
    pad.hollow(pad.there(ellipse({-124, 340}, 84)));
    pad.directions({-124, 340}, 66, 42);
    // The sticks are not level on this pad. The left one is opposite the face buttons at {262,
    // 208}, and the right one is opposite the directions at {-124, 340}, so move these in pairs to
    // keep the pad symmetrical.
    pad.stick(0, {.middle = {-262, 208}, .well = 80, .cap = 54, .travel = 24});
    pad.stick(1, {.middle = {124, 340}, .well = 80, .cap = 54, .travel = 24});
    pad.face({.middle = {262, 208}, .distance = 60, .radius = 31});
    pad.button(Back, capsule({-96, 208}, {46, 26}));
    pad.mark("◀", 18);
    pad.button(Start, capsule({96, 208}, {46, 26}));
    pad.mark("▶", 18);
    pad.button(Guide, ellipse({0, 200}, 46));
    pad.part_detail(pad.there(ellipse({0, 200}, 33)));
    return pad.picture();
}

DevicePicture xbox_one_pad(int kind) {
    PadSketch pad(kind, {{1.67f, -51}, {998.36f, 619.96f}});
    pad.triggers(rounded({{{196, -30}, {250, -51}, {320, -51}, {352, 0}, {362, 56}, {192, 46}}}, 22));
    pad.shoulders(rounded({{{92, 40}, {330, 40}, {410, 96}, {420, 150}, {92, 100}}}, 22));
    // This piece between the shoulders is added before the body and overlaps it: it reaches down
    // to y = 130, while the body starts at y = 92 in the middle.
    pad.surface(pad.there(rounded({{{-90, 36}, {90, 36}, {110, 130}, {-110, 130}}}, 16)));
    pad.body(pad.there(smooth_both({{0, 92},
                                    {90, 92},
                                    {150, 72},
                                    {320, 72},
                                    {420, 130},
                                    {470, 300},
                                    {498.3f, 440},
                                    {498.3f, 560},
                                    {450, 619.9f},
                                    {392, 619.9f},
                                    {320, 530},
                                    {250, 462},
                                    {160, 452},
                                    {0, 452}})));
    pad.details(curve({96, 84}, {110, 130}, {150, 150}, {190, 76}));
    pad.hollow(pad.there(ellipse({-118, 336}, 76)));
    // A second circle, 10 inside the edge of the hollow. The cross has a reach of 60, so it still
    // fits into this radius of 66.
    pad.detail(pad.there(ellipse({-118, 336}, 66)), true);
    pad.directions({-118, 336}, 60, 38);
    pad.stick(0, {.middle = {-246, 204}, .well = 70, .cap = 50, .travel = 22.5f});
    pad.stick(1, {.middle = {118, 336}, .well = 70, .cap = 50, .travel = 22.5f});
    pad.face({.middle = {246, 204}, .distance = 58, .radius = 30});
    pad.button(Back, ellipse({-62, 204}, 18));
    // rounded_box() takes the top left corner, unlike capsule(). The two boxes are offset by 6 and
    // 4, and together cover x from -71 to -53 and y from 198 to 211, which centres them almost
    // exactly on the button at {-62, 204}.
    pad.part_detail(pad.there(rounded_box({-71, 198}, {12, 9}, 1)));
    pad.part_detail(pad.there(rounded_box({-65, 202}, {12, 9}, 1)));
    pad.button(Start, ellipse({62, 204}, 18));
    // A line of two points is not an outline, so false is passed. The ends of the outer lines are
    // 8 across and 6 down or up from the button's middle, a distance of 10, which is inside its
    // radius of 18.
    for (const float y : {198.0f, 204.0f, 210.0f}) pad.part_detail(pad.there({{54, y}, {70, y}}), false);
    pad.button(Guide, ellipse({0, 132}, 32));
    pad.part_detail(pad.there(ellipse({0, 132}, 22)));
    return pad.picture();
}

DevicePicture playstation_3_pad(int kind) {
    PadSketch pad(kind, {{76.5f, -18}, {563.97f, 407.82f}});
    pad.triggers(rounded({{{112, -12}, {134, -18}, {184, -18}, {200, 4}, {204, 34}, {106, 34}}}, 12), 5);
    pad.shoulders(rounded({{{100, 54}, {106, 32}, {204, 32}, {212, 54}}}, 7), 2);
    pad.body(pad.there(smooth_both({{0, 74},
                                    {74, 74},
                                    {98, 50},
                                    {206, 50},
                                    {232, 100},
                                    {236, 190},
                                    {243.7f, 290},
                                    {243.7f, 370},
                                    {232, 407.8f},
                                    {176, 407.8f},
                                    {162, 350},
                                    {142, 302},
                                    {122, 308},
                                    {40, 308},
                                    {22, 268},
                                    {0, 268}})));
    // One circle goes around the face buttons and its mirror image around the directions. The face
    // buttons reach 36 + 18 = 54, so 12 are left up to the edge.
    pad.details(ellipse({152, 148}, 66), true);
    pad.directions({-152, 148}, 50, 32);
    pad.face({.middle = {152, 148}, .distance = 36, .radius = 18, .shrinks = true});
    pad.stick(0, {.middle = {-76, 232}, .well = 42, .cap = 28, .travel = 16}, true);
    pad.stick(1, {.middle = {76, 232}, .well = 42, .cap = 28, .travel = 16}, true);
    pad.button(Back, rounded_box({-56, 142}, {26, 12}, 2), true);
    // The triangle covers x from 30 to 56, as far from the middle as the box of Back, from -56 to
    // -30. Both are centred on y = 148.
    pad.button(Start, rounded({{{30, 140}, {56, 148}, {30, 156}}}, 3), true);
    pad.button(Guide, ellipse({0, 184}, 15));
    return pad.picture();
}

DevicePicture playstation_4_pad(int kind) {
    PadSketch pad(kind, {{0.02f, -51}, {999.98f, 534.1f}});
    pad.triggers(rounded({{{214, -30}, {250, -51}, {350, -51}, {384, -20}, {390, 34}, {210, 34}}}, 24));
    pad.shoulders(rounded({{{204, 62}, {212, 26}, {394, 26}, {414, 72}}}, 14));
    pad.body(pad.there(smooth_both({{0, 56},
                                    {180, 56},
                                    {230, 44},
                                    {390, 44},
                                    {440, 100},
                                    {470, 250},
                                    {499.9f, 400},
                                    {499.9f, 490},
                                    {470, 534.1f},
                                    {390, 534.1f},
                                    {330, 430},
                                    {284, 384},
                                    {230, 406},
                                    {100, 406},
                                    {70, 346},
                                    {0, 346}})));
    pad.surface(pad.there(rounded({{{-172, 58}, {172, 58}, {160, 226}, {-160, 226}}}, 20)));  // the touch pad
    pad.details(ellipse({316, 170}, 118), true);
    pad.directions({-316, 170}, 84, 50);
    pad.face({.middle = {316, 170}, .distance = 66, .radius = 32});
    pad.stick(0, {.middle = {-160, 312}, .well = 72, .cap = 52, .travel = 24});
    pad.stick(1, {.middle = {160, 312}, .well = 72, .cap = 52, .travel = 24});
    // This capsule covers x from -213 to -195, which keeps it clear of the touch pad's upper left
    // corner at -172.
    pad.button(Back, capsule({-204, 84}, {18, 44}));
    pad.button(Start, capsule({204, 84}, {18, 44}));
    // The lines lie in the free space between the lower edge of the touch pad at y = 226 and the
    // top of Guide at 304 - 22 = 282.
    for (const float y : {242.0f, 252.0f, 262.0f}) pad.detail(pad.there({{-36, y}, {36, y}}));
    pad.button(Guide, ellipse({0, 304}, 22));
    return pad.picture();
}

DevicePicture playstation_5_pad(int kind) {
    PadSketch pad(kind, {{0, -51}, {999.88f, 556.13f}});
    pad.triggers(rounded({{{226, -20}, {258, -51}, {350, -51}, {392, -10}, {400, 42}, {220, 42}}}, 26));
    pad.shoulders(rounded({{{214, 66}, {224, 34}, {400, 34}, {424, 84}}}, 14));
    pad.body(pad.there(smooth_both({{0, 60},
                                    {190, 60},
                                    {250, 48},
                                    {390, 48},
                                    {446, 110},
                                    {480, 270},
                                    {499.9f, 400},
                                    {499.9f, 500},
                                    {466, 556.1f},
                                    {400, 556.1f},
                                    {340, 470},
                                    {280, 408},
                                    {200, 412},
                                    {0, 412}})));
    // The dark middle, from the touch pad down to the gap between the grips.
    pad.surface(pad.there(smooth_both({{0, 232},
                                       {150, 232},
                                       {204, 236},
                                       {250, 290},
                                       {268, 360},
                                       {310, 430},
                                       {270, 408},
                                       {200, 410},
                                       {0, 410}})));
    // The lower edge at y = 236 overlaps the top of the dark middle at y = 232, so that the body
    // does not show between them.
    pad.surface(pad.there(rounded({{{-196, 62}, {196, 62}, {164, 236}, {-164, 236}}}, 28)));
    pad.directions({-320, 184}, 82, 50);
    pad.face({.middle = {320, 184}, .distance = 66, .radius = 31});
    pad.stick(0, {.middle = {-164, 322}, .well = 70, .cap = 52, .travel = 24});
    pad.stick(1, {.middle = {164, 322}, .well = 70, .cap = 52, .travel = 24});
    // Each capsule is turned around its own middle, so it stays in place, and the two angles are
    // opposite to keep the pair symmetrical. The tilt is close to that of the touch pad's sides,
    // which move in by 32 over a height of 174, or about 10 degrees.
    pad.button(Back, turned(capsule({-222, 92}, {16, 44}), -10, {-222, 92}));
    pad.button(Start, turned(capsule({222, 92}, {16, 44}), 10, {222, 92}));
    pad.button(Guide, rounded({{{-26, 304}, {26, 304}, {20, 336}, {-20, 336}}}, 9));
    pad.detail(pad.there(capsule({0, 366}, {40, 10})), true);
    return pad.picture();
}

DevicePicture switch_pro_pad(int kind) {
    PadSketch pad(kind, {{0.02f, -48.38f}, {999.91f, 726.61f}});
    pad.triggers(rounded({{{170, -20}, {220, -48.4f}, {330, -48.4f}, {380, 0}, {394, 66}, {164, 44}}}, 26));
    pad.shoulders(rounded({{{110, 40}, {320, 40}, {404, 88}, {430, 160}, {120, 90}}}, 24));
    pad.body(pad.there(smooth_both({{0, 68},
                                    {160, 68},
                                    {300, 60},
                                    {400, 90},
                                    {446, 190},
                                    {476, 380},
                                    {499.9f, 560},
                                    {499.9f, 660},
                                    {470, 726.6f},
                                    {400, 726.6f},
                                    {350, 640},
                                    {290, 530},
                                    {190, 516},
                                    {0, 516}})));
    pad.details(curve({452, 260}, {360, 380}, {330, 500}, {352, 622}));
    pad.directions({-136, 378}, 72, 46);
    pad.stick(0, {.middle = {-272, 228}, .well = 80, .cap = 58, .travel = 26});
    pad.stick(1, {.middle = {136, 378}, .well = 80, .cap = 58, .travel = 26});
    pad.face({.middle = {272, 228}, .distance = 66, .radius = 35});
    pad.button(Back, ellipse({-122, 158}, 20));
    pad.mark("−", 30);
    pad.button(Start, ellipse({122, 158}, 20));
    pad.mark("+", 30);
    // This is a surface without an index, not a button. The box covers x from -88 to -56, so its
    // middle is at -72, opposite Guide at 72.
    pad.surface(pad.there(rounded_box({-88, 212}, {32, 32}, 6)));
    pad.button(Guide, ellipse({72, 228}, 20));
    // The outline of a house, from the left end of the roof over its tip and around the walls. Its
    // farthest corners are about 13.6 from the button's middle, inside the radius of 20.
    pad.part_detail(pad.there({{60, 229}, {72, 217}, {84, 229}, {80, 229}, {80, 239}, {64, 239}, {64, 229}}));
    return pad.picture();
}

DevicePicture touch_pads_pad(int kind) {
    PadSketch pad(kind, {{0.08f, -47.99f}, {999.92f, 715.61f}});
    pad.triggers(rounded({{{190, -20}, {240, -48}, {340, -48}, {392, 10}, {400, 84}, {184, 58}}}, 26));
    pad.shoulders(rounded({{{130, 60}, {330, 44}, {420, 100}, {440, 170}, {140, 110}}}, 24));
    pad.body(pad.there(smooth_both({{0, 120},
                                    {110, 120},
                                    {190, 64},
                                    {340, 64},
                                    {430, 120},
                                    {476, 280},
                                    {499.9f, 470},
                                    {499.9f, 640},
                                    {450, 715.6f},
                                    {390, 715.6f},
                                    {340, 600},
                                    {270, 480},
                                    {140, 510},
                                    {0, 510}})));
    // Drawn on both sides, this leaves a rim of 142 - 128 = 14 around each of the two round pads.
    pad.details(ellipse({272, 236}, 142), true);
    pad.hollow(pad.there(ellipse({-272, 236}, 128)));
    pad.directions({-272, 236}, 104, 62);
    // The right pad takes the place of stick 1. It is added without stick(), because it has no
    // well and is given no travel, so the path has to be shifted here.
    pad.part({.kind = DevicePart::Stick, .index = 1}, pad.there(ellipse({272, 236}, 128)));
    pad.part_detail(pad.there(ellipse({272, 236}, 10)));
    pad.stick(0, {.middle = {-122, 412}, .well = 68, .cap = 48, .travel = 32.3f});
    pad.face({.middle = {128, 412}, .distance = 50, .radius = 26});
    pad.button(Back, capsule({-84, 236}, {44, 30}));
    pad.mark("◀", 20);
    pad.button(Start, capsule({84, 236}, {44, 30}));
    pad.mark("▶", 20);
    pad.button(Guide, ellipse({0, 236}, 32));
    pad.part_detail(pad.there(ellipse({0, 236}, 22)));
    return pad.picture();
}

}  // namespace

// The reference stays valid until the program ends: pictures are never removed, and a std::map
// does not move its elements when others are added.
const DevicePicture& pad_picture(int kind) {
    // In the order of PadFamily.
    constexpr DevicePicture (*sketches[])(int) = {generic_pad,       xbox_360_pad,      xbox_one_pad,
                                                  playstation_3_pad, playstation_4_pad, playstation_5_pad,
                                                  switch_pro_pad,    touch_pads_pad};
    // By the pad's kind, because pads of the same family can have different letters on their buttons.
    static std::map<int, DevicePicture> pictures;
    const auto known = pictures.find(kind);
    if (known != pictures.end()) return known->second;
    // The family is the place in the table, so a new family needs its function at the matching
    // position. The picture is drawn only here, at the first request for a kind.
    return pictures.emplace(kind, sketches[static_cast<size_t>(pad_family(kind))](kind)).first->second;
}

}  // namespace ivra
