// A screen that two players aim at with fire hoses.
#include <string>

#include "host/ui/controls/panels/panel.h"

namespace ivra {

namespace {

// Shared by draw_braveff_panel(), which draws the screen, and draw_aim(), which puts the sights on
// it, so both must use the same rectangle. It spans x 112 to 588 and y 196 to 553.
constexpr ImVec2 screen_corner = {112, 196}, screen_size = {476, 357};

// Draws a nozzle that points up. Its shapes point to the right, but turn() rotates them.
void draw_nozzle(Panel& panel, const std::string& player, float x) {
    const std::string fog = player + "_fog", water = player + "_water";
    // Must live until the function returns. Its destruction undoes the move and the turn, also on
    // the early return for the second player.
    const Canvas::Kept place = panel.keep_place();
    panel.move({x, 762});
    // The pivot is the origin that move() has just set. After the turn, a larger x lies further up
    // and a negative y lies to the left. The tip at {650, 0} thus ends at a height of 762 - 650 =
    // 112.
    panel.turn(-90, {0, 0});
    panel.line(curve({64, 12}, {86, 4}, {104, 22}, {128, 6}), Canvas::Faint, 10);
    panel.shape(rounded_box({128, -20}, {24, 40}, 6), Canvas::Part);
    panel.shape(rounded_box({150, -15}, {300, 30}, 11), Canvas::Body);
    panel.shape(rounded_box({448, -18}, {14, 36}, 5), Canvas::Part);

    panel.set_look_of(fog);
    const Path collar = rounded_box({462, -24}, {90, 48}, 11);
    panel.shape(collar, Canvas::Part);
    // The weak tint goes over the collar but under the ridges, which are drawn next and so stay
    // visible.
    if (panel.is_pressed(fog)) panel.shape(collar, Canvas::Lit, 0.3f);
    panel.ridges(476, -18, 36, 7, 11);
    panel.reset_look();

    panel.shape({{552, -14},
                 {640, -24},
                 {646.7f, -24},
                 {650, -20.7f},
                 {650, 20.7f},
                 {646.7f, 24},
                 {640, 24},
                 {552, 14}},
                Canvas::Body);
    panel.shape(ellipse({650, 0}, 6, 22), Canvas::Part);

    panel.set_look_of(water);
    const bool is_open = panel.is_pressed(water);
    // The pressed button sits 2 units closer to the middle of the hose, at -13 instead of -15.
    panel.shape(ellipse({310, is_open ? -13.0f : -15.0f}, 16, 7), is_open ? Canvas::Lit : Canvas::Part);
    panel.reset_look();
    // Only the first player's nozzle carries the names of its controls.
    if (player != "1p") return;
    panel.label({285, -32}, "DRAINAGE", {.turns = true});
    panel.label({535, -34}, "FOG STREAM SW", {.turns = true});
}

// Draws the player's sight, or the note while the player aims outside the screen. If that control
// is merely highlighted, both appear, so that the user can see which control is meant.
void draw_aim(Panel& panel, const std::string& player, const ImVec2& note) {
    const std::string x_id = player + "_sight_x", y_id = player + "_sight_y";
    const std::string outside = player + "_out_of_screen";
    const bool is_outside = panel.is_pressed(outside);
    if (is_outside || panel.is_highlighted(outside)) {
        panel.set_look_of(outside);
        panel.label(note, player == "1p" ? "1P OUT OF SCREEN" : "2P OUT OF SCREEN", Canvas::Right);
    }
    if (!is_outside) {
        panel.set_look_of_any({x_id, y_id});
        // Maps the axis from -1..1 to the screen's width. At rest, x is 112 + 476 * 1 / 2 = 350,
        // and y is 196 + 357 / 2 = 374.5.
        const float x = screen_corner.x + screen_size.x * (panel.axis(x_id) + 1) / 2;
        const float y = screen_corner.y + screen_size.y * (panel.axis(y_id) + 1) / 2;
        panel.shape(ellipse({x, y}, 14), Canvas::Ink);
        // Four ticks run from 22 to 8 units from the middle, so they cross the circle of radius 14
        // and leave its centre open.
        for (const ImVec2& way : {ImVec2{-1, 0}, {1, 0}, {0, -1}, {0, 1}})
            panel.line({{x + 22 * way.x, y + 22 * way.y}, {x + 8 * way.x, y + 8 * way.y}}, Canvas::Ink);
        // At rest, both players aim at the same point. Their numbers are on different sides, so that they
        // don't overlap.
        const bool is_first = player == "1p";
        panel.label({x + (is_first ? 18.0f : -18.0f), y - 14}, player.substr(0, 1),
                    {.align = is_first ? Canvas::Left : Canvas::Right, .is_bright = true});
    }
    panel.reset_look();
}

}  // namespace

void draw_braveff_panel(Panel& panel) {
    // Moving either player's sight lights up the screen.
    panel.set_look_of_any({"1p_sight_x", "1p_sight_y", "2p_sight_x", "2p_sight_y"});
    const auto& [left, top] = screen_corner;
    const auto& [width, height] = screen_size;
    panel.shape(rounded_box(screen_corner, screen_size, 8), Canvas::Body);
    // A grid at the quarters of the screen. The first vertical line is at 112 + 0.25 * 476 = 231.
    // Its ends stay 6 units inside the frame.
    for (const float part : {0.25f, 0.5f, 0.75f}) {
        panel.line({{left + part * width, top + 6}, {left + part * width, top + height - 6}}, Canvas::Guide,
                   1);
        panel.line({{left + 6, top + part * height}, {left + width - 6, top + part * height}}, Canvas::Guide,
                   1);
    }
    panel.reset_look();

    const struct {
        std::string player;
        std::string_view caption;
        // `start_x` is 30 units from the nozzle's x, on the side towards the screen: 56 + 30 = 86
        // and 644 - 30 = 614.
        float x, start_x;
        Canvas::Align start_align;
        ImVec2 note;  // where "1P OUT OF SCREEN" is written
    } players[] = {{"1p", "1P", 56, 86, Canvas::Left, {588, 585}},
                   {"2p", "2P", 644, 614, Canvas::Right, {588, 621}}};
    for (const auto& [player, caption, x, start_x, start_align, note] : players) {
        draw_nozzle(panel, player, x);
        panel.label({x + 4, 722}, caption, {.size = 24});
        // The text is empty because START is written separately below, on a different side for
        // each player. round_button() can't do that: with Beside, it writes to the right.
        panel.round_button(player + "_start", {x, 788}, 13, "", Panel::Below);
        // round_button() has reset the look, so it must be set again for the text.
        panel.set_look_of(player + "_start");
        panel.label({start_x, 794}, "START", start_align);
        panel.reset_look();
    }
    // A loop of its own, so that both sights are drawn after both nozzles.
    for (const auto& player : players) draw_aim(panel, player.player, player.note);
    panel.label({112, 184}, "AIM", Canvas::Left);
}

}  // namespace ivra
