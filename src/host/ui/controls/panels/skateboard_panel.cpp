// A skateboard on a turning platform, seen from behind and above.
#include <algorithm>
#include <cmath>

#include "host/ui/controls/panels/panel.h"

namespace ivra {

namespace {

// X points to the right, y towards the nose, z up.
struct Point {
    float x, y, z;
};

// Both are heights in space. The eye is at height 0, so the platform lies 2.2 below it, and the
// middle of the board 0.22 above the platform.
constexpr float ground = -2.2f, board_height = 0.22f;

// Converts a point in space to a position in the picture.
ImVec2 project(const Point& point) {
    // The eye is 5.5 behind the origin and looks down by about 20 degrees. The divisor is the
    // distance along the view and must stay above zero. The middle of the platform, {0, 0, -2.2},
    // has a zoom of about 287 and lands near {286, 266}.
    constexpr float cos_tilt = 0.9393727f, sin_tilt = 0.3428978f, focus = 1700;
    const float away = point.y + 5.5f;
    const float zoom = focus / (away * cos_tilt - point.z * sin_tilt);
    return {286 + point.x * zoom, 214 - (point.z * cos_tilt + away * sin_tilt) * zoom};
}

class Board {
public:
    Board(float yaw, float roll, float pitch) : yaw_(yaw), roll_(roll), pitch_(pitch) {}

    // Applies pitch, then roll, then yaw, all in radians, and raises the board to its height. The
    // order matters: yaw comes last, so the board leans about its own axes wherever it points.
    // Positive pitch lowers the nose, positive roll raises the right edge, and positive yaw turns
    // the nose to the right.
    ImVec2 operator()(const Point& p) const {
        const float z1 = p.z * std::cos(pitch_) - p.y * std::sin(pitch_);
        const float y1 = p.z * std::sin(pitch_) + p.y * std::cos(pitch_);
        const float z = p.x * std::sin(roll_) + z1 * std::cos(roll_) + board_height + ground;
        const float x2 = p.x * std::cos(roll_) - z1 * std::sin(roll_);
        return project(
            {x2 * std::cos(yaw_) + y1 * std::sin(yaw_), y1 * std::cos(yaw_) - x2 * std::sin(yaw_), z});
    }

    // The outline of one of the board's raised ends. `side`: 1 for the nose, -1 for the tail.
    Path end(float side, float lift, const ImVec2& size = {1, 1}) const {
        Path path;
        // The nose runs from left to right and the tail from right to left, so that deck can join
        // them into one outline.
        for (const ImVec2& on_arc : arc({0, 0}, 1, side > 0 ? -180 : 0, side > 0 ? 0 : 180)) {
            const float x = 0.3f * on_arc.x, y = side * (0.78f + 0.32f * std::abs(on_arc.y));
            // The height is taken from the unscaled y, so a smaller outline keeps the bend of the
            // full one. At the tip, y is 1.1 and the rise is 0.6 * 0.36 * 0.36, about 0.078.
            const float past = std::abs(y) - 0.74f;
            path.push_back((*this)({size.x * x, size.y * y, 0.6f * past * past + lift}));
        }
        return path;
    }
    Path deck(float lift, const ImVec2& size = {1, 1}) const {
        Path path = end(1, lift, size);
        const Path tail = end(-1, lift, size);
        path.insert(path.end(), tail.begin(), tail.end());
        return path;
    }

private:
    const float yaw_, roll_, pitch_;
};

Path disc(float radius) {
    Path path;
    for (const ImVec2& point : ellipse({0, 0}, 64))
        path.push_back(project({radius * point.x / 64, radius * point.y / 64, ground}));
    return path;
}

}  // namespace

void draw_airtrix_panel(Panel& panel) {
    // If both are pressed, up wins.
    const float pitch = panel.is_pressed("up") ? -0.12f : panel.is_pressed("down") ? 0.12f : 0;
    const Board board(0.45f * panel.axis("yaw"), 0.3f * panel.axis("roll"), pitch);

    panel.set_look_of("yaw");
    panel.shape(disc(0.72f), Canvas::Body);
    panel.shape(disc(0.56f), Canvas::Guide);
    panel.reset_look();
    for (const float y : {0.5f, -0.5f})  // the wheels
        for (const float x : {-0.27f, 0.27f})
            panel.shape(rounded(thick({{board({x, y - 0.1f, -0.07f}), board({x, y + 0.1f, -0.07f})}}, 20), 6),
                        Canvas::Part);
    // A second deck, slightly lower, shows below the upper one and gives the board its thickness.
    // The wheels come earlier so that the decks cover them.
    panel.shape(board.deck(-0.05f), Canvas::Guide);
    panel.set_look_of("roll");
    panel.shape(board.deck(0), Canvas::Body);
    panel.shape(board.deck(0.002f, {0.8f, 0.84f}), Canvas::Guide);

    const struct {
        std::string_view id, caption;
        float side, caption_y;
    } ends[] = {{"up", "NOSE · UP", 1, -10}, {"down", "TAIL · DOWN", -1, 82}};
    // Keeps the tail's caption off the platform, whose near edge is at about y = 353. At rest the
    // caption is at 380, below the limit of 375. With the tail raised it would move up to about
    // 329, so the limit applies.
    const float below_disc = project({0, -0.72f, ground}).y + 22;
    for (const auto& [id, caption, side, caption_y] : ends) {
        panel.set_look_of(id);
        const Path outline = board.end(side, 0.003f);
        panel.shape(outline, Canvas::Outline);
        if (panel.is_pressed(id)) panel.shape(outline, Canvas::Lit, 0.85f);
        const auto& [x, y] = board({0, 1.18f * side, 0.15776f});
        if (side > 0)
            panel.label({x, y + caption_y}, caption);
        else
            panel.label({x, std::max(y + caption_y, below_disc)}, caption, {.hangs = true});
    }
    panel.reset_look();
    panel.label({290, 460}, "YAW · ROLL");
    // The board's nose can rise. While the panel is being measured, an empty label reserves space for this.
    if (panel.is_measuring()) panel.label({286, 30}, "");

    panel.shape(rounded_box({110, 470}, {360, 112}, 20), Canvas::Body);
    panel.round_button("start", {200, 514}, 22, "START", Panel::Below);
    panel.round_button("left", {320, 514}, 17, "LEFT", Panel::Below);
    panel.round_button("right", {400, 514}, 17, "RIGHT", Panel::Below);
}

}  // namespace ivra
