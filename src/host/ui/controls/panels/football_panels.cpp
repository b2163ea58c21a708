// Panels on which two players kick a ball.
#include <string>

#include "host/ui/controls/panels/panel.h"

namespace ivra {

namespace {

struct Player {
    // Comes before the names of the controls, so it includes the underscore: "1p_" and "button1"
    // give "1p_button1".
    std::string prefix;
    std::string_view caption;
    float x;
};

// A square with its corners cut off.
Path octagon(const ImVec2& middle, float radius) {
    // Half the length of a straight side. With a radius of 96, it is about 56, so the straight
    // sides are about 112 long and the cut corners about 56.
    const float near = 0.586f * radius;
    Path path;
    // The corners must stay in this order around the shape, or the outline would cross itself.
    for (const ImVec2& corner : {ImVec2{-near, -radius},
                                 {near, -radius},
                                 {radius, -near},
                                 {radius, near},
                                 {near, radius},
                                 {-near, radius},
                                 {-radius, near},
                                 {-radius, -near}})
        path.push_back({middle.x + corner.x, middle.y + corner.y});
    return path;
}

}  // namespace

void draw_gfootbal_panel(Panel& panel) {
    panel.shape(rounded_box({150, 26}, {300, 52}, 6), Canvas::Body);
    panel.line({{176, 78}, {424, 78}}, Canvas::Faint, 4);
    panel.line({{244, 148}, {244, 116}, {356, 116}, {356, 148}}, Canvas::Faint, 6);  // the goal
    // Both halves use the same offsets from `x`, so one change moves the controls of both players.
    // The boxes span 62 to 262 and 338 to 538.
    for (const auto& [player, caption, x] : {Player{"1p_", "1P", 162}, {"2p_", "2P", 438}}) {
        panel.shape(rounded_box({x - 100, 148}, {200, 176}, 40), Canvas::Body);
        panel.shape(rounded_box({x - 88, 160}, {176, 152}, 32), Canvas::Guide);
        panel.label({x, 132}, caption, {.size = 24});
        panel.stick(player, {x - 44, 254});
        // The three buttons form a rising row: each is 32 units to the right of the previous one
        // and 22 higher.
        panel.round_button(player + "button1", {x + 10, 266}, 10, "A", Panel::Above);
        panel.round_button(player + "button2", {x + 42, 244}, 10, "B", Panel::Above);
        panel.round_button(player + "button3", {x + 74, 222}, 10, "C", Panel::Above);
        panel.round_button(player + "start", {x - 50, 186}, 10, "START", Panel::Beside);
        // The ball's line starts at 388 - 62 = 326, just below the box, which ends at 148 + 176 =
        // 324. Change `top` if either of them moves.
        panel.kick_ball(player, {x, 388}, 62);
    }
}

void draw_footbpow_panel(Panel& panel) {
    panel.shape(rounded_box({176, 20}, {248, 66}, 30), Canvas::Body);
    panel.shape(rounded_box({208, 31}, {184, 44}, 18), Canvas::Guide);
    panel.line({{150, 102}, {450, 102}}, Canvas::Faint, 5);
    panel.shape(rounded_box({278, 144}, {44, 104}, 6), Canvas::Body);
    panel.shape(rounded_box({289, 160}, {22, 30}, 3), Canvas::Guide);
    for (const auto& [player, caption, x] : {Player{"1p_", "1P", 150}, {"2p_", "2P", 450}}) {
        {
            // The block limits the stretch to the two octagons. Without it, the buttons and texts
            // below would be widened too.
            const Canvas::Kept place = panel.keep_place();
            // Only the width grows, and `x` stays in place: the outer octagon reaches 96 * 1.12 =
            // 107.5 units to each side.
            panel.stretch({1.12f, 1}, {x, 236});  // makes room for the names of the buttons
            panel.shape(octagon({x, 236}, 96), Canvas::Body);
            panel.shape(octagon({x, 236}, 84), Canvas::Guide);
        }
        panel.label({x, 126}, caption, {.size = 24});
        panel.round_button(player + "start", {x - 54, 208}, 10, "START", Panel::Below);
        panel.stick(player, {x - 6, 270});
        panel.round_button(player + "button1", {x + 4, 206}, 10, "DRIBBLING", Panel::Above);
        panel.round_button(player + "button2", {x + 50, 206}, 10, "DEFENSE", Panel::Below);
        // The line starts at 396 - 64 = 332, which is the lower edge of the outer octagon, 236 +
        // 96.
        panel.kick_ball(player, {x, 396}, 64);
    }
}

}  // namespace ivra
