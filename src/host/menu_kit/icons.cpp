/*
 * Draws each icon as lines, arcs and filled shapes in an ImGui draw list. draw_icon() makes a Pen
 * for one icon, and the Pen converts grid units to pixels. Its to() and arc() only collect points
 * in the list's current path, until stroke() or fill() draws the path and empties it. So the path
 * must be empty when an icon begins, and each path must be finished before the next shape, or
 * their points would be joined.
 */
#include "host/menu_kit/icons.h"

#include <algorithm>
#include <cmath>
#include <initializer_list>
#include <numbers>
#include <ranges>

#include "host/render/ivra_mark.h"

namespace ivra {

namespace {

// Draws an icon on a grid of 24 by 24 units.
class Pen {
public:
    // Lines are 1.8 units thick, but at least one pixel, so that small icons stay visible. At a
    // size of 12, a unit is half a pixel, and 0.9 is raised to 1.
    Pen(ImDrawList& list, const ImVec2& top_left, float size, Colour colour)
        : list_(list),
          origin_(top_left),
          unit_(size / 24),
          line_(std::max(1.8f * unit_, 1.0f)),
          colour_(colour) {}

    void line(std::initializer_list<ImVec2> points, bool closed = false) {
        for (const ImVec2& point : points) to(point.x, point.y);
        stroke(closed);
    }
    void rectangle(const ImVec2& min, const ImVec2& max, float rounding = 2) {
        list_.AddRect(at(min), at(max), colour_, rounding * unit_, ImDrawFlags_None, line_);
    }
    void circle(const ImVec2& centre, float radius) {
        list_.AddCircle(at(centre), radius * unit_, colour_, 0, line_);
    }
    // The radius depends on the line's thickness, so a dot is 1.6 times as wide as a line, even
    // where the minimum thickness applies.
    void dot(const ImVec2& centre) { list_.AddCircleFilled(at(centre), 0.8f * line_, colour_); }

    // --- A path of lines and arcs. Angles are in degrees, clockwise from the right.
    Pen& to(float x, float y) {
        list_.PathLineTo(at({x, y}));
        return *this;
    }
    // Adds to the current path, so a straight line joins the previous point to the arc's
    // beginning. Since y grows downwards, 270 degrees is the top: a centre of (18, 13) with radius
    // 4 gives (18, 9) there.
    Pen& arc(const ImVec2& centre, float radius, float from, float to) {
        constexpr float degree = std::numbers::pi_v<float> / 180;
        list_.PathArcTo(at(centre), radius * unit_, from * degree, to * degree);
        return *this;
    }
    // `thickness` is a multiple of the normal line.
    void stroke(bool closed = false, float thickness = 1) {
        drop_repeated_points();
        list_.PathStroke(colour_, closed ? ImDrawFlags_Closed : ImDrawFlags_None, thickness * line_);
    }
    void fill() { list_.PathFillConcave(colour_); }

private:
    // An arc may begin exactly where the previous line ends. ImGui would draw a spike at this repeated point.
    void drop_repeated_points() {
        ImVector<ImVec2>& points = list_._Path;
        const auto is_near = [](const ImVec2& a, const ImVec2& b) {
            return std::abs(a.x - b.x) + std::abs(a.y - b.y) < 0.01f;
        };
        points.resize(static_cast<int>(std::unique(points.begin(), points.end(), is_near) - points.begin()));
        // A closed path gets its last line from ImGui, so a last point that equals the first would
        // be a repeated point too. This also applies to open paths: one that returns to its
        // beginning must be drawn as closed, or its last line is missing.
        if (points.size() > 2 && is_near(points.front(), points.back())) points.pop_back();
    }
    ImVec2 at(const ImVec2& place) const {
        return {origin_.x + place.x * unit_, origin_.y + place.y * unit_};
    }

    ImDrawList& list_;
    const ImVec2 origin_;
    // `unit_` must stay before `line_`, because members are initialized in this order and `line_`
    // is computed from `unit_`.
    const float unit_, line_;
    const Colour colour_;
};

void pad(Pen& pen) {
    pen.to(6, 9)
        .to(18, 9)
        .arc({18, 13}, 4, 270, 360)
        .to(22, 14)
        .arc({19, 14}, 3, 0, 143)
        .to(15, 14)
        .to(9, 14);
    // The left grip mirrors the right one. Its arc begins near (7.4, 15.8), at 37 degrees, where
    // the right one ends near (16.6, 15.8), at 143. The last arc returns to the first point, (6,
    // 9).
    pen.to(7.4f, 15.8f).arc({5, 14}, 3, 37, 180).to(2, 13).arc({6, 13}, 4, 180, 270).stroke(true);
}

void speaker(Pen& pen) {
    pen.line({{4, 9}, {4, 15}, {8, 15}, {13, 19}, {13, 5}, {8, 9}}, true);
}

void keys(Pen& pen, std::initializer_list<float> places, float y, float width) {
    for (const float x : places) pen.line({{x, y}, {x + width, y}});
}

void mark(Pen& pen) {
    // The table holds only one half of a symmetrical shape. The right side is added in the table's
    // order and the left side in reverse, so that the points run around the outline without
    // crossing it.
    for (const MarkCorner& corner : ivra_mark)
        pen.to(static_cast<float>(12 + corner.half_width), static_cast<float>(corner.height));
    for (const MarkCorner& corner : std::views::reverse(ivra_mark))
        pen.to(static_cast<float>(12 - corner.half_width), static_cast<float>(corner.height));
    pen.fill();
}

void gear(Pen& pen) {
    pen.circle({12, 12}, 2.5f);
    pen.circle({12, 12}, 6.5f);
    for (int i = 0; i < 8; ++i) {
        const float angle = static_cast<float>(i) * std::numbers::pi_v<float> / 4;
        const float x = std::cos(angle), y = std::sin(angle);
        // A tooth reaches from the outer ring, at 6.5, to 9.5. For i = 1, that is from about
        // (16.6, 16.6) to (18.7, 18.7).
        pen.to(12 + 6.5f * x, 12 + 6.5f * y).to(12 + 9.5f * x, 12 + 9.5f * y).stroke(false, 1.6f);
    }
}

void cabinets(Pen& pen) {
    for (const ImVec2& at : {ImVec2{6, 6}, {18, 6}, {18, 18}, {6, 18}})
        pen.rectangle({at.x - 2.5f, at.y - 2.5f}, {at.x + 2.5f, at.y + 2.5f}, 0);
    // Each connecting line begins and ends one unit from the squares, whose sides are at 8.5 and
    // 15.5.
    pen.line({{9.5f, 6}, {14.5f, 6}});
    pen.line({{18, 9.5f}, {18, 14.5f}});
    pen.line({{14.5f, 18}, {9.5f, 18}});
    pen.line({{6, 14.5f}, {6, 9.5f}});
}

}  // namespace

void draw_icon(ImDrawList& list, Icon icon, const ImVec2& top_left, float size, Colour colour) {
    if (!is_visible(colour)) return;
    Pen pen(list, top_left, size, colour);
    switch (icon) {
        case Icon::None: return;
        case Icon::Pad: return pad(pen);
        case Icon::PadWithCross:
            pad(pen);
            pen.line({{7, 12}, {7, 15}});
            return pen.line({{5.5f, 13.5f}, {8.5f, 13.5f}});
        case Icon::Screen: pen.rectangle({3, 5}, {21, 17}); return pen.line({{8, 21}, {16, 21}});
        // The arc's ends are at about (16, 9) and (16, 15), just beyond the speaker's front edge
        // at x = 13.
        case Icon::Speaker: speaker(pen); return pen.arc({13.35f, 12}, 4, -48.5f, 48.5f).stroke();
        case Icon::WideKeyboard:
            pen.rectangle({2, 6}, {22, 18});
            keys(pen, {6, 10, 14, 18}, 10, 1);
            return pen.line({{7, 14}, {17, 14}});
        case Icon::Keyboard:
            pen.rectangle({3, 7}, {21, 17});
            keys(pen, {7, 11, 15}, 11, 2);
            return pen.line({{8, 14}, {16, 14}});
        case Icon::Crosshair:
            pen.circle({12, 12}, 3);
            pen.line({{12, 3}, {12, 6}});
            pen.line({{12, 18}, {12, 21}});
            pen.line({{3, 12}, {6, 12}});
            return pen.line({{18, 12}, {21, 12}});
        case Icon::Folder:
            // The path stays open here. The next statement adds the lower corners and then closes
            // it along the left side.
            pen.to(3, 7).arc({5, 7}, 2, 180, 270).to(9, 5).to(11, 7).arc({19, 9}, 2, 270, 360);
            return pen.arc({19, 17}, 2, 0, 90).arc({5, 17}, 2, 90, 180).stroke(true);
        case Icon::Information:
            pen.circle({12, 12}, 9);
            pen.line({{12, 11}, {12, 17}});
            // This line is only half a unit long, so it looks like the dot of an "i".
            return pen.line({{12, 7.5f}, {12, 8}});
        case Icon::Lamp:
            // The end is 48.4 + 360 degrees, so that the arc runs clockwise over the top. With
            // 48.4, it would run the other way, through the bottom.
            pen.arc({12, 9}, 6, 131.6f, 408.4f).to(14.5f, 17).to(9.5f, 17).stroke(true);
            pen.line({{9, 18}, {15, 18}});
            return pen.line({{10, 21}, {14, 21}});
        case Icon::Vibration:
            pen.rectangle({8, 4}, {16, 20});
            pen.line({{4, 8}, {4, 16}});
            pen.line({{20, 8}, {20, 16}});
            pen.line({{2, 10}, {2, 14}});
            return pen.line({{22, 10}, {22, 14}});
        case Icon::Padlock:
            pen.rectangle({5, 11}, {19, 20});
            // The arc passes through the top, at (12, 4). Both legs end at y = 11, on the upper
            // edge of the body, so the path needs no closing line.
            return pen.to(8, 11).arc({12, 8}, 4, 180, 360).to(16, 11).stroke();
        case Icon::Muted:
            speaker(pen);
            pen.line({{16, 9}, {21, 15}});
            return pen.line({{21, 9}, {16, 15}});
        case Icon::Rings: pen.circle({12, 12}, 8); return pen.circle({12, 12}, 5);
        case Icon::List:
            for (const float y : {7, 12, 17}) {
                pen.line({{9, y}, {20, y}});
                pen.dot({4.5f, y});
            }
            return;
        case Icon::Swap:
            pen.line({{4, 8}, {20, 8}});
            pen.line({{16, 4}, {20, 8}, {16, 12}});
            pen.line({{20, 16}, {4, 16}});
            return pen.line({{8, 12}, {4, 16}, {8, 20}});
        case Icon::Reload:
            // The arc begins at about (15.5, 6.9), which is also the arrow's tip. If the centre,
            // radius or first angle changes, the tip must move too.
            pen.arc({12, 13}, 7, -60, 200).stroke();
            return pen.line({{11, 3}, {15.5f, 6.9f}, {10.5f, 9.5f}});
        case Icon::Close: pen.line({{6, 6}, {18, 18}}); return pen.line({{18, 6}, {6, 18}});
        case Icon::StepForward:
            pen.line({{6, 6}, {14, 12}, {6, 18}}, true);
            return pen.line({{18, 6}, {18, 18}});
        case Icon::Undo:
            pen.line({{9, 14}, {4, 9}, {9, 4}});
            // The path begins at the arrow's tip, and the arc turns it back from (14, 9) to (14,
            // 21).
            return pen.to(4, 9).to(14, 9).arc({14, 15}, 6, -90, 90).to(11, 21).stroke();
        case Icon::Ivra: return mark(pen);
        case Icon::Gear: return gear(pen);
        case Icon::Wheel:
            pen.circle({12, 12}, 9);
            pen.circle({12, 12}, 2.5f);
            // The spokes run from the rim, at 12 - 9 = 3, to the edge of the hub, at 12 - 2.5 =
            // 9.5, so they do not cross the hub.
            pen.line({{3, 12}, {9.5f, 12}});
            pen.line({{14.5f, 12}, {21, 12}});
            return pen.line({{12, 14.5f}, {12, 21}});
        case Icon::Cabinets: return cabinets(pen);
    }
}

}  // namespace ivra
