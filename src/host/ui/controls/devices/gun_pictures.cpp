/*
 * Draws the light guns from fixed coordinates and hands out the finished pictures by kind. One
 * function for each gun fills a GunSketch, which swaps the coordinates if the gun is to point up
 * and passes the shapes on to DeviceSketch. The order of the calls matters, as later shapes cover
 * earlier ones: what goes behind the housing comes before it, and grips, plates and buttons that
 * lie on it come after it. gun_picture() builds the pictures once and then returns references to
 * them.
 */
#include <array>

#include "host/ui/controls/devices/device_sketch.h"

namespace ivra {

namespace {

// All shapes are given for a gun that points to the left. If `bounds` is taller than it is wide, the gun is
// drawn pointing up. Parts have the same indexes as in LightGunBindings.
class GunSketch : public DeviceSketch {
public:
    // `bounds` must already be in the final orientation, because it decides whether the shapes are
    // swapped and is not swapped itself.
    explicit GunSketch(const Box& bounds)
        : DeviceSketch(bounds), points_up_(bounds.size().y > bounds.size().x) {}

    // Swapping x and y mirrors the shape at the diagonal: a muzzle at the left, with small x, gets
    // small y and so lies at the top. The handle, with large y, ends up on the right.
    Path there(Path path) const {
        if (points_up_)
            for (ImVec2& point : path) std::swap(point.x, point.y);
        return path;
    }
    ImVec2 there(const ImVec2& point) const { return there(Path{point}).front(); }

    void housing(const Path& polygon, float radius) { body(there(rounded(polygon, radius))); }
    void plate(const Path& polygon, float radius) { surface(there(rounded(polygon, radius))); }
    void lines(std::initializer_list<Path> paths) {
        for (const Path& path : paths) detail(there(path));
    }

    // Call guard() and trigger() before housing(), which hides their upper ends.
    void guard(const ImVec2& front, const ImVec2& back, float depth) {
        // The two inner points lie `depth` below the ends and pull the bow down. thick() turns the
        // line into a closed outline, which body() can fill.
        const Path bow = curve(front, {front.x - 6, front.y + depth}, {back.x - 40, back.y + depth}, back);
        body(there(thick(bow, 8)));
    }
    void trigger(const ImVec2& top, bool shrinks = false) {
        // The blade is 48 wide at the top and bends forward to a tip 96 below it. The last curve
        // leads back to the first point, which closes the shape.
        Path blade = {{top.x - 24, top.y}, {top.x + 24, top.y}};
        curve_to(blade, {top.x + 22, top.y + 40}, {top.x + 2, top.y + 66}, {top.x - 12, top.y + 96});
        blade.push_back({top.x - 30, top.y + 88});
        curve_to(blade, {top.x - 18, top.y + 60}, {top.x - 22, top.y + 30}, blade.front());
        part({.kind = Kind::Button, .index = 0, .shrinks = shrinks}, there(blade));
    }

    // Draws the handle. The corners are upper front, upper back, lower back and lower front.
    void grip(const Path& corners) {
        plate(corners, 20);
        const auto between = [](const ImVec2& a, const ImVec2& b, float part) {
            return ImVec2{a.x + (b.x - a.x) * part, a.y + (b.y - a.y) * part};
        };
        // Draws four lines across the handle. `part` is the way down the front and back edges, and
        // each line leaves out 16 % at both ends. For corners with x = 590 at the upper front and
        // 638 at the lower front, the first line's front end is based on 590 + 0.24 * 48 = 601.5.
        for (const float part : {0.24f, 0.42f, 0.6f, 0.78f}) {
            const ImVec2 front = between(corners[0], corners[3], part);
            const ImVec2 back = between(corners[1], corners[2], part);
            detail(there({between(front, back, 0.16f), between(front, back, 0.84f)}));
        }
    }

    void shape(uint8_t index, const Path& polygon, float radius, bool shrinks = false) {
        part({.kind = Kind::Button, .index = index, .shrinks = shrinks}, there(rounded(polygon, radius)));
    }
    void button(uint8_t index, const ImVec2& middle, float radius, bool shrinks = true) {
        // A circle looks the same after the swap, so converting its middle is enough.
        part({.kind = Kind::Button, .index = index, .shrinks = shrinks}, ellipse(there(middle), radius));
    }
    void directions(const ImVec2& middle, float reach, float width) {
        hollow(ellipse(there(middle), 1.2f * reach));
        // The buttons get the indexes 7 to 10 for up, down, left and right. The arms themselves
        // are not swapped, so index 7 is at the top of the picture even if the gun points up.
        cross({.middle = there(middle), .reach = reach, .width = width, .first_index = 7});
    }

private:
    const bool points_up_;
};

DevicePicture plain_gun() {
    // These bounds are 468 wide and 677 high, so the gun points up. Their x range, 23.25 to
    // 491.27, therefore matches the y range of the housing below, and their y range matches its x
    // range.
    GunSketch gun({{23.25f, 98.05f}, {491.27f, 774.76f}});
    gun.guard({366, 190}, {570, 220}, 118);
    // The blade starts at y = 190 and the housing's lower edge is at 208 there, so the top 18
    // units disappear behind it.
    gun.trigger({476, 190});
    gun.housing({{98, 60},
                 {180, 40},
                 {640, 40},
                 {660, 23.3f},
                 {716, 23.3f},
                 {752, 90},
                 {740, 170},
                 {716, 220},
                 {734, 330},
                 {774.7f, 452},
                 {764, 491.2f},
                 {616, 491.2f},
                 {566, 340},
                 {548, 208},
                 {340, 208},
                 {316, 186},
                 {98, 176}},
                24);
    gun.plate({{98, 62}, {166, 46}, {166, 176}, {98, 172}}, 8);
    gun.grip({{590, 262}, {700, 246}, {746, 440}, {638, 452}});
    gun.lines({{{200, 78}, {620, 78}}});
    gun.button(1, {420, 136}, 24);
    gun.button(2, {520, 136}, 24);
    // picture() refers to the local sketch. Returning by value copies the picture before the
    // sketch is destroyed.
    return gun.picture();
}

DevicePicture guncon_2() {
    // Wider than high, so the coordinates stay as they are.
    GunSketch gun({{65.49f, 9.78f}, {963.83f, 548.81f}});
    gun.guard({430, 240}, {700, 290}, 140);
    gun.trigger({588, 244});
    gun.housing({{65.5f, 70},
                 {720, 70},
                 {760, 9.8f},
                 {870, 9.8f},
                 {916, 70},
                 {916, 190},
                 {860, 236},
                 {892, 370},
                 {963.8f, 510},
                 {940, 548.8f},
                 {770, 548.8f},
                 {720, 400},
                 {690, 262},
                 {400, 262},
                 {370, 236},
                 {65.5f, 236}},
                26);
    gun.plate({{65.5f, 92}, {300, 92}, {330, 214}, {65.5f, 214}}, 14);
    gun.grip({{752, 300}, {852, 286}, {916, 490}, {806, 502}});
    gun.lines({{{360, 92}, {700, 92}},
               {{100, 122}, {272, 122}},
               {{100, 152}, {280, 152}},
               {{100, 182}, {288, 182}}});
    gun.directions({828, 112}, 52, 32);
    gun.button(4, {430, 166}, 30, false);
    gun.button(5, {520, 166}, 30, false);
    gun.shape(1, {{706, 312}, {732, 308}, {748, 372}, {724, 378}}, 8);
    gun.shape(2, {{590, 152}, {630, 152}, {630, 178}, {590, 178}}, 12, true);
    gun.shape(3, {{654, 152}, {694, 152}, {694, 178}, {654, 178}}, 12, true);
    return gun.picture();
}

// A gun with a second grip for the other hand.
DevicePicture guncon_3() {
    GunSketch gun({{53.16f, 60.59f}, {918.27f, 497.91f}});
    gun.guard({450, 240}, {690, 280}, 120);
    gun.trigger({584, 244});
    // This is the second grip. It comes before the main body, whose lower edge at about y = 264
    // covers the grip's upper end.
    gun.housing({{196, 200}, {344, 200}, {340, 300}, {300, 430}, {204, 430}, {176, 330}}, 44);
    // These points don't go through there(). That works because the bounds are wider than high.
    gun.body(smooth({{53.2f, 120},
                     {53.2f, 190},
                     {120, 262},
                     {420, 266},
                     {670, 262},
                     {706, 380},
                     {740, 497.9f},
                     {880, 497.9f},
                     {918.2f, 470},
                     {918.2f, 430},
                     {868, 300},
                     {886, 170},
                     {830, 60.6f},
                     {640, 60.6f},
                     {300, 84},
                     {110, 90}}));
    // The second curve starts at (720, 96), where the first one ends, so they look like one line.
    gun.lines({curve({84, 150}, {300, 104}, {560, 92}, {720, 96}),
               curve({720, 96}, {756, 160}, {736, 220}, {700, 270})});
    gun.grip({{746, 300}, {836, 290}, {880, 456}, {786, 466}});
    gun.directions({806, 160}, 46, 28);
    gun.button(1, {640, 148}, 24, false);
    gun.button(4, {640, 208}, 24, false);
    gun.button(2, {566, 148}, 16);
    gun.button(3, {566, 206}, 16);
    gun.button(6, {286, 172}, 44, false);
    // Belongs to button 6, so it must come before the next button is added. It then moves and
    // changes colour with button 6.
    gun.part_detail(ellipse({286, 172}, 28));
    gun.button(5, {392, 176}, 20);
    return gun.picture();
}

// A gun with a camera in front, and a pump below the barrel.
DevicePicture sinden_gun() {
    GunSketch gun({{19.05f, 82.59f}, {491.23f, 701.25f}});
    gun.guard({374, 200}, {540, 240}, 116);
    gun.trigger({462, 200});
    // The pump reaches from y = 178 to 252. The housing, drawn later, ends at about 209 to 215
    // there and hides the upper half.
    gun.shape(1, {{206, 178}, {352, 178}, {352, 252}, {206, 252}}, 18);
    // The grooves belong to the pump, so they are added before any other part. They are open
    // lines, while part_detail() closes its outlines by default.
    for (const float x : {232.0f, 256.0f, 280.0f, 304.0f, 328.0f})
        gun.part_detail(gun.there({{x, 214}, {x, 240}}), false);
    gun.housing({{130, 44},
                 {650, 44},
                 {690, 80},
                 {690, 170},
                 {654, 214},
                 {670, 340},
                 {701.2f, 460},
                 {690, 491.2f},
                 {568, 491.2f},
                 {534, 340},
                 {518, 222},
                 {130, 206}},
                20);
    // Comes after the housing, which it overlaps at the front. It also sticks out above and ahead
    // of it.
    gun.plate({{82.6f, 19.1f}, {190, 19.1f}, {190, 176}, {82.6f, 176}}, 14);
    // detail() leaves outlines open by default, so the circles ask to be closed.
    gun.detail(ellipse(gun.there(ImVec2{136, 72}), 26), true);
    gun.detail(ellipse(gun.there(ImVec2{136, 72}), 14), true);
    gun.grip({{560, 270}, {640, 260}, {672, 440}, {594, 448}});
    gun.lines({{{220, 76}, {520, 76}}});
    gun.directions({616, 124}, 42, 26);
    gun.button(2, {508, 104}, 16);
    gun.button(3, {508, 156}, 16);
    gun.button(4, {430, 130}, 20);
    return gun.picture();
}

DevicePicture ae_gun() {
    GunSketch gun({{184.42f, 79.71f}, {805.69f, 486.82f}});
    gun.guard({430, 220}, {610, 260}, 116);
    gun.trigger({524, 226});
    gun.housing({{184.4f, 110},
                 {220, 79.7f},
                 {730, 79.7f},
                 {770, 110},
                 {770, 210},
                 {726, 240},
                 {748, 360},
                 {805.6f, 460},
                 {790, 486.8f},
                 {648, 486.8f},
                 {600, 360},
                 {584, 246},
                 {184.4f, 236}},
                20);
    gun.plate({{184.4f, 112}, {244, 104}, {244, 214}, {184.4f, 214}}, 8);
    gun.grip({{622, 290}, {716, 276}, {766, 440}, {666, 452}});
    gun.lines({{{270, 100}, {740, 100}}});
    // Gives the buttons 3 to 6 at x = 320, 394, 468 and 542. Buttons 1 and 2 sit below the gaps,
    // for example at (320 + 394) / 2 = 357.
    for (uint8_t i = 0; i < 4; ++i)
        gun.button(static_cast<uint8_t>(3 + i), {320 + 74 * static_cast<float>(i), 138}, 17);
    gun.button(1, {357, 190}, 20);
    gun.button(2, {431, 190}, 20);
    // This gun has no directions(), so the indexes 7 and 8 are free for ordinary buttons.
    gun.shape(7, {{660, 122}, {700, 122}, {700, 154}, {660, 154}}, 10, true);
    gun.shape(8, {{660, 172}, {700, 172}, {700, 204}, {660, 204}}, 10, true);
    return gun.picture();
}

// A long gun with a sight on top and a handle in front.
DevicePicture xgunner_gun() {
    GunSketch gun({{20.41f, 88.1f}, {490.64f, 845.68f}});
    gun.guard({482, 210}, {640, 250}, 116);
    gun.trigger({566, 212}, true);
    // The front handle and its grooves come before the housing, which covers the handle's upper
    // end down to about y = 200.
    gun.shape(1, {{244, 176}, {376, 176}, {360, 330}, {290, 330}}, 22);
    for (const float y : {240.0f, 264.0f, 288.0f}) gun.part_detail(gun.there({{284, y}, {346, y}}), false);
    // The barrel runs to x = 220 and the main housing starts at 190. The main housing is drawn
    // later and hides the seam.
    gun.housing({{88.1f, 96}, {220, 96}, {220, 160}, {88.1f, 160}}, 10);
    gun.housing({{190, 60},
                 {740, 60},
                 {800, 90},
                 {810, 170},
                 {770, 214},
                 {790, 350},
                 {845.6f, 462},
                 {830, 490.6f},
                 {690, 490.6f},
                 {640, 350},
                 {620, 230},
                 {400, 230},
                 {380, 210},
                 {190, 200}},
                20);
    gun.plate({{430, 20.4f}, {610, 20.4f}, {630, 60}, {410, 60}}, 10);
    gun.grip({{660, 270}, {752, 256}, {806, 444}, {710, 456}});
    gun.lines({{{216, 92}, {380, 92}}, {{216, 124}, {380, 124}}});
    gun.directions({720, 138}, 44, 28);
    gun.button(4, {596, 136}, 24, false);
    gun.button(2, {520, 106}, 15);
    gun.button(3, {520, 162}, 15);
    gun.button(5, {444, 106}, 15);
    gun.button(6, {444, 162}, 15);
    return gun.picture();
}

}  // namespace

const DevicePicture& gun_picture(LightGunKind kind) {
    static const DevicePicture plain = plain_gun();
    // The order must match LightGunKind from GunCon2 on, because the kind's distance from GunCon2
    // is the index: GunCon2 itself gives 0, and the kind two places after it gives 2, the third
    // picture. A new kind after GunCon2 needs an entry at the same position. Kinds before GunCon2
    // share the plain gun.
    static const std::array others = {guncon_2(), guncon_3(), sinden_gun(), ae_gun(), xgunner_gun()};
    const auto number = static_cast<size_t>(kind), first = static_cast<size_t>(LightGunKind::GunCon2);
    return number < first ? plain : others[number - first];
}

}  // namespace ivra
