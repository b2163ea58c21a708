/*
 * Draws a picture of an arcade cabinet from plain boxes and puts a marker on it for each sound
 * part that has a place. Boxes and markers start in centimetres, are projected to flat points, and
 * are then scaled in place to pixels that fit the given room. Only then are the markers pushed
 * apart, because their sizes are in pixels. Boxes are painted from far to near and markers on top,
 * and the marker under the pointer is reported back by its index. Nothing is kept between calls:
 * each call works out the geometry again. The speaker symbol can also be drawn on its own.
 */
#include "host/ui/pages/cabinet_picture.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>
#include <span>
#include <vector>

namespace ivra {

namespace {

// --- Colours

Colour mixed(Colour a, Colour b, float part_of_b) {
    // Starts opaque. The loop fills only the three lower bytes, so the alpha of `a` and `b` is
    // ignored.
    Colour mix = 0xFF000000;
    for (const int shift : {0, 8, 16}) {
        const auto from = static_cast<float>(a >> shift & 0xFF), to = static_cast<float>(b >> shift & 0xFF);
        // `part_of_b` must lie between 0 and 1, or a result could spill into the next channel's
        // byte. For example, 100 and 200 mixed with 0.12 give 112.
        mix |= static_cast<Colour>(std::lround(from + (to - from) * part_of_b)) << shift;
    }
    return mix;
}

// Mixes some of the titles' colour into the background's colour, so that the cabinet looks like painted wood.
Colour paint(const WidgetContext& widgets, float strength) {
    return mixed(widgets.colours.background, widgets.colours.title, strength);
}
// The shares rise from floor to seat, so that the seat stands out from the body. `body_paint` also
// colours the cones and bars inside lit markers, so changing it changes those too.
constexpr float floor_paint = 0.06f, body_paint = 0.12f, seat_paint = 0.22f;

// Meant for lit markers. Silent ones are drawn in the dim text colour and never get here.
Colour light(const WidgetContext& widgets, SpeakerLook look) {
    return look == SpeakerLook::PointedAt ? widgets.colours.accent : widgets.colours.text;
}

// --- The cabinet, in centimetres. x points to the player's right, y towards the player, and z up.

struct Point {
    float x, y, z;
};

// Picks the colour of a block, but also how it is drawn: Floor goes behind everything else, and
// only Body and Seat get a separating outline.
enum class Paint : uint8_t { Body, Seat, Floor, Screen };
struct Block {
    Point min, max;
    Paint paint;
};
// `min` must be the smaller corner on each axis, since seen_block() takes the visible faces from
// `max`. The screen is a slab of 1.5 cm on the front of the body, which ends at y = 55.
constexpr Block standing[] = {
    {{-52, 0, 0}, {52, 55, 180}, Paint::Body},          // body
    {{-55, -2, 180}, {55, 61, 198}, Paint::Body},       // top
    {{-33, 55, 116}, {33, 56.5f, 168}, Paint::Screen},  // screen
    {{-57, 55, 90}, {57, 92, 104}, Paint::Body},        // control panel
};
// The body, top, screen and control panel are 12 cm lower than in `standing`. place_of() subtracts
// the same 12 cm, so change both together.
constexpr Block seated[] = {
    {{-50, 55, 0}, {50, 248, 5}, Paint::Floor},         // floor
    {{-52, 0, 0}, {52, 55, 168}, Paint::Body},          // body
    {{-55, -2, 168}, {55, 61, 186}, Paint::Body},       // top
    {{-33, 55, 104}, {33, 56.5f, 156}, Paint::Screen},  // screen
    {{-57, 55, 78}, {57, 92, 92}, Paint::Body},         // control panel
    {{-32, 182, 5}, {32, 230, 46}, Paint::Seat},        // cushion
    {{-32, 226, 46}, {32, 244, 116}, Paint::Seat},      // back of the seat
    {{-14, 228, 116}, {14, 242, 132}, Paint::Seat},     // head rest
};

// The points lie on or just outside the blocks: y = 57 is in front of the screen's face at 56.5, y
// = 245 is behind the seat's back at 244, and z = 104 is the top of the standing control panel. If
// a block moves, its places must move with it.
Point place_of(SoundPlace at, bool is_seated) {
    const float lower = is_seated ? 12 : 0;  // how much lower a seated cabinet is, in cm
    switch (at) {
        case SoundPlace::FrontLeft: return {-43, 57, 142 - lower};
        case SoundPlace::FrontRight: return {43, 57, 142 - lower};
        case SoundPlace::None:
        case SoundPlace::Base: return {0, 57, 26};
        case SoundPlace::Panel: return {0, 78, 104 - lower};
        case SoundPlace::SeatLeft: return {-28, 245, 100};
        case SoundPlace::SeatRight: return {28, 245, 100};
        case SoundPlace::Seat: return {0, 245, 66};
        case SoundPlace::DashLeft: return {-30, 78, 104 - lower};
        case SoundPlace::DashRight: return {30, 78, 104 - lower};
    }
    // Reached only with a value that none of the cases names.
    return {};
}

// --- The view. The cabinet is turned by 36 degrees and seen from 30 degrees above.

constexpr float cos_turn = 0.809017f, sin_turn = 0.587785f, cos_tilt = 0.866025f, sin_tilt = 0.5f;

// Turns the point around the vertical axis, then tilts it. There is no perspective, so distance
// does not change sizes. The result's y grows downwards, so height is subtracted: {52, 55, 180}
// becomes about {9.7, -118.4}.
ImVec2 project(const Point& p) {
    return {cos_turn * p.x - sin_turn * p.y, sin_tilt * (sin_turn * p.x + cos_turn * p.y) - cos_tilt * p.z};
}
// The distance along the line of sight, where larger means closer to the viewer. It uses the same
// angles as project() and must change with them, or blocks would be painted in the wrong order.
float nearness(const Point& p) {
    return cos_tilt * (sin_turn * p.x + cos_turn * p.y) + sin_tilt * p.z;
}

using Face = std::array<ImVec2, 4>;
// The faces hold projected centimetres at first. draw_cabinet() later overwrites them with pixels.
struct SeenBlock {
    std::array<Face, 3> faces;  // the top, the front and the right side
    float nearness;
    Paint paint;
};

// Nearness grows with x, y and z, so only the faces at the block's maximum z, y and x can be seen.
// The whole block gets one depth, taken at its middle. In `standing` this gives about 64 for the
// body, 100 for the panel, 110 for the screen and 115 for the top, so they are painted in that
// order.
SeenBlock seen_block(const Block& block) {
    const auto& [a, b, paint] = block;
    const Point middle = {(a.x + b.x) / 2, (a.y + b.y) / 2, (a.z + b.z) / 2};
    return {{{{project({a.x, a.y, b.z}), project({b.x, a.y, b.z}), project({b.x, b.y, b.z}),
               project({a.x, b.y, b.z})},
              {project({a.x, b.y, a.z}), project({b.x, b.y, a.z}), project({b.x, b.y, b.z}),
               project({a.x, b.y, b.z})},
              {project({b.x, a.y, a.z}), project({b.x, b.y, a.z}), project({b.x, b.y, b.z}),
               project({b.x, a.y, b.z})}}},
            paint == Paint::Floor ? -FLT_MAX : nearness(middle),  // the floor is drawn first
            paint};
}

// `part` is the index in routing.parts() and stays valid when markers are sorted. `half` is in
// pixels from the start, but `middle` only after scaling. `nearness` comes from the place in the
// cabinet, so spreading does not change it.
struct Marker {
    size_t part;
    ImVec2 middle, half;
    float nearness;
};

// Moves overlapping markers apart. This can cause new overlaps, so it needs several passes.
void spread(std::vector<Marker>& markers, float gap) {
    // Each marker takes half of the way: 100 and 110 pushed by 6 become 97 and 113. Equal
    // positions count as a > b, so markers in the same place are separated too.
    const auto push = [](float& a, float& b, float by) {
        const float way = a < b ? -by / 2 : by / 2;
        a += way;
        b -= way;
    };
    // The limit ends the loop even if the markers never settle. A small overlap may then remain.
    for (int pass = 0; pass < 40; ++pass) {
        bool is_done = true;
        for (size_t i = 0; i < markers.size(); ++i) {
            for (size_t j = i + 1; j < markers.size(); ++j) {
                Marker &a = markers[i], &b = markers[j];
                // How far the boxes, with the gap between them, overlap on this axis. Two half
                // widths of 22, a gap of 8 and a distance of 40 give 12. Zero or less means that
                // they are apart.
                const float x = a.half.x + b.half.x + gap - std::abs(a.middle.x - b.middle.x);
                const float y = a.half.y + b.half.y + gap - std::abs(a.middle.y - b.middle.y);
                if (x <= 0 || y <= 0) continue;
                is_done = false;
                // Moves along the axis with the smaller overlap, which keeps the markers closest
                // to their places.
                if (x < y)
                    push(a.middle.x, b.middle.x, x);
                else
                    push(a.middle.y, b.middle.y, y);
            }
        }
        if (is_done) return;
    }
}

// --- Drawing

class Pen {
public:
    // Keeps references only, so a pen must not outlive the drawing call that made it.
    explicit Pen(const WidgetContext& widgets) : widgets_(widgets), list_(window_list()) {}

    float scaled(float length) const { return widgets_.scaled(length); }

    void face(const Face& points, Colour colour, bool is_body) {
        // This wide line must come first. The fill and the thin line then cover its inner part,
        // and about 1.1 units of background colour stay visible around the face.
        if (is_body)  // separates the face from its neighbours
            list_.AddPolyline(points.data(), 4, widgets_.colours.background, ImDrawFlags_Closed,
                              scaled(3.2f));
        list_.AddConvexPolyFilled(points.data(), 4, colour);
        list_.AddPolyline(points.data(), 4, colour, ImDrawFlags_Closed, scaled(1));
    }
    // `cut` is the length taken off each side at a corner. It is in pixels already, while the
    // thickness is scaled in dashed().
    void dashed_box(const Box& box, float cut) {
        const auto& [a, b] = box;
        const ImVec2 points[] = {{a.x + cut, a.y}, {b.x - cut, a.y}, {b.x, a.y + cut}, {b.x, b.y - cut},
                                 {b.x - cut, b.y}, {a.x + cut, b.y}, {a.x, b.y - cut}, {a.x, a.y + cut}};
        dashed(points, true, 1.2f);
    }
    // 28 points look round at these sizes. The path is closed, so the last point does not repeat
    // the first.
    void dashed_circle(const ImVec2& middle, float radius, float thickness) {
        std::array<ImVec2, 28> points;
        for (size_t i = 0; i < points.size(); ++i) {
            const float angle =
                static_cast<float>(i) * 2 * std::numbers::pi_v<float> / static_cast<float>(points.size());
            points[i] = {middle.x + radius * std::cos(angle), middle.y + radius * std::sin(angle)};
        }
        dashed(points, true, thickness);
    }
    // `points` are in pixels, but `thickness` is unscaled. Callers must not scale it themselves,
    // or it would be scaled twice.
    void dashed(std::span<const ImVec2> points, bool closed, float thickness) {
        draw_dashed_path(list_, points, closed, widgets_.colours.dim_text, scaled(thickness), scaled(3),
                         scaled(2));
    }
    // The box and its waves reach 21 units to each side and 8 up and down, which fits the {22, 9}
    // from half_size(). Keep them in step, or neighbours could touch the waves.
    void shaker(const ImVec2& m, SpeakerLook look) {
        const bool is_lit = look != SpeakerLook::Silent;
        const Box box = {{m.x - scaled(11), m.y - scaled(6)}, {m.x + scaled(11), m.y + scaled(6)}};
        const ImVec2 bar[] = {{m.x - scaled(6), m.y}, {m.x + scaled(6), m.y}};
        if (is_lit) {
            fill_box(list_, box, scaled(2.5f), light(widgets_, look));
            list_.AddLine(bar[0], bar[1], paint(widgets_, body_paint), scaled(1.4f));
        } else {
            dashed_box(box, scaled(2.5f));
            dashed(bar, false, 1.1f);
        }
        const Colour waves = is_lit ? light(widgets_, look) : faded(widgets_.colours.dim_text, 0.7f);
        // The left edges of four zigzag lines, each 3 wide. They span -21 to -18, -16 to -13, 13
        // to 16 and 18 to 21, so both sides mirror each other.
        for (const float x : {-21.0f, -16.0f, 13.0f, 18.0f}) {
            for (int i = 0; i < 5; ++i)
                list_.PathLineTo(
                    {m.x + scaled(x + (i % 2 == 0 ? 0 : 3)), m.y + scaled(static_cast<float>(4 * i - 8))});
            // PathStroke() also clears the path, so the next wave starts afresh.
            list_.PathStroke(waves, ImDrawFlags_None, scaled(is_lit ? 1.5f : 1.1f));
        }
    }

private:
    const WidgetContext& widgets_;
    ImDrawList& list_;
};

// Unscaled sizes for spreading and pointing. They are 1 larger than the radii 14 and 10 that
// draw_cabinet() draws with.
ImVec2 half_size(SoundPartKind part) {
    switch (part) {
        case SoundPartKind::Shaker: return {22, 9};
        case SoundPartKind::Woofer: return {15, 15};
        default: return {11, 11};
    }
}

}  // namespace

// `r` is in pixels, already scaled. The glow of a lit speaker reaches 1.6 times as far, beyond the
// box.
void draw_speaker(const WidgetContext& widgets, const ImVec2& middle, float r, bool is_woofer,
                  SpeakerLook look) {
    ImDrawList& list = window_list();
    Pen pen(widgets);
    const Box box = {{middle.x - r, middle.y - r}, {middle.x + r, middle.y + r}};
    const float cut = 0.3f * r;
    if (look == SpeakerLook::Silent) {
        pen.dashed_box(box, cut);
        pen.dashed_circle(middle, 0.66f * r, 1.2f);
        if (is_woofer)
            pen.dashed_circle(middle, 0.28f * r, 1.1f);
        else
            list.AddCircleFilled(middle, 0.18f * r, widgets.colours.dim_text);
        return;
    }
    const Colour fill = light(widgets, look), cone = paint(widgets, body_paint);
    // The two faint discs add up towards the middle and make a glow. They must be drawn before the
    // box, which covers their centre.
    list.AddCircleFilled(middle, 1.6f * r, faded(fill, 0.07f));
    list.AddCircleFilled(middle, 1.3f * r, faded(fill, 0.12f));
    fill_box(list, box, cut, fill);
    // With 0 segments, Dear ImGui chooses a number that suits the radius.
    list.AddCircle(middle, 0.66f * r, cone, 0, pen.scaled(1.6f));
    if (is_woofer)
        list.AddCircle(middle, 0.28f * r, cone, 0, pen.scaled(1.4f));
    else
        list.AddCircleFilled(middle, 0.2f * r, cone);
}

std::optional<size_t> draw_cabinet(const WidgetContext& widgets, const Box& room,
                                   const SpeakerRouting& routing, bool is_seated, std::optional<size_t> part,
                                   uint32_t speaker) {
    Pen pen(widgets);
    std::vector<SeenBlock> blocks;
    // The span gives both arrays one type, since they differ in length.
    for (const Block& block : is_seated ? std::span<const Block>(seated) : standing)
        blocks.push_back(seen_block(block));
    std::vector<Marker> markers;
    for (size_t i = 0; i < routing.parts().size(); ++i) {
        const SoundPart& sound = routing.parts()[i];
        // `i` still counts skipped parts, so that Marker::part matches routing.parts().
        if (sound.at == SoundPlace::None) continue;
        const Point place = place_of(sound.at, is_seated);
        const ImVec2 half = half_size(sound.part);
        markers.push_back({i, project(place), {pen.scaled(half.x), pen.scaled(half.y)}, nearness(place)});
    }

    // Scales the cabinet to fit into `room`. The margin leaves space for markers at the edges.
    ImVec2 min = {FLT_MAX, FLT_MAX}, max = {-FLT_MAX, -FLT_MAX};
    const auto include = [&](const ImVec2& p) {
        min = {std::min(min.x, p.x), std::min(min.y, p.y)};
        max = {std::max(max.x, p.x), std::max(max.y, p.y)};
    };
    for (const SeenBlock& block : blocks)
        for (const Face& face : block.faces) std::ranges::for_each(face, include);
    // Only the middles count here, since `half` is in pixels and the scale is not known yet. The
    // margin of 44 leaves 22 on each side, which is half the width of a shaker.
    for (const Marker& marker : markers) include(marker.middle);
    const ImVec2 extent = {max.x - min.x, max.y - min.y}, size = room.size();
    const float margin = pen.scaled(44);
    // Takes the tighter of width and height, but at most 2.4 scaled pixels per centimetre. Extents
    // of 150 × 250 in a room of 444 × 444 at scale 1 give 1.6. A room smaller than the margin
    // gives 0 instead of a mirrored picture.
    const float zoom = std::max(
        std::min({(size.x - margin) / extent.x, (size.y - margin) / extent.y, pen.scaled(240) / 100}), 0.0f);
    const auto on_screen = [&](ImVec2& p) {
        p = {room.min.x + (size.x - extent.x * zoom) / 2 + (p.x - min.x) * zoom,
             room.min.y + (size.y - extent.y * zoom) / 2 + (p.y - min.y) * zoom};
    };
    for (SeenBlock& block : blocks)
        for (Face& face : block.faces) std::ranges::for_each(face, on_screen);
    for (Marker& marker : markers) on_screen(marker.middle);
    // Must follow the scaling, because the gap and the half sizes are in pixels.
    spread(markers, pen.scaled(8));

    // Later blocks are painted over earlier ones, so the nearest must come last.
    std::ranges::stable_sort(blocks, {}, &SeenBlock::nearness);
    std::ranges::stable_sort(markers, {}, &Marker::nearness);
    for (const SeenBlock& block : blocks) {
        const bool is_body = block.paint == Paint::Body || block.paint == Paint::Seat;
        const Colour colour = block.paint == Paint::Screen
                                  ? widgets.colours.screen
                                  : paint(widgets, block.paint == Paint::Floor  ? floor_paint
                                                   : block.paint == Paint::Seat ? seat_paint
                                                                                : body_paint);
        for (const Face& face : block.faces) pen.face(face, colour, is_body);
    }

    std::optional<size_t> pointed_at;
    // Markers come after all blocks, so the ones behind the seat stay visible too.
    for (const Marker& marker : markers) {
        const SoundPart& sound = routing.parts()[marker.part];
        const uint32_t speakers = routing.speakers(sound);
        // `speakers` and `speaker` are bit masks, so a `speaker` of 0 matches nothing. An empty
        // `part` equals no index.
        const SpeakerLook look = marker.part == part || (speakers & speaker) ? SpeakerLook::PointedAt
                                 : speakers != 0                             ? SpeakerLook::Heard
                                                                             : SpeakerLook::Silent;
        if (sound.part == SoundPartKind::Shaker)
            pen.shaker(marker.middle, look);
        else
            draw_speaker(widgets, marker.middle, pen.scaled(sound.part == SoundPartKind::Woofer ? 14 : 10),
                         sound.part == SoundPartKind::Woofer, look);
        const Box box = {{marker.middle.x - marker.half.x, marker.middle.y - marker.half.y},
                         {marker.middle.x + marker.half.x, marker.middle.y + marker.half.y}};
        // Grown by half of the gap that spread() aims for, so the areas of separated markers do
        // not overlap. Where areas do overlap, the later and thus nearer marker wins.
        const Box near = box.grown(pen.scaled(4));
        if (ImGui::IsWindowHovered() && ImGui::IsMouseHoveringRect(near.min, near.max))
            pointed_at = marker.part;
    }
    return pointed_at;
}

}  // namespace ivra
