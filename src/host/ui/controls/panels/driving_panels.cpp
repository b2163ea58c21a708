// Panels with a steering wheel.
#include <array>
#include <cmath>
#include <string>

#include "host/ui/controls/panels/panel.h"

namespace ivra {

namespace {

// All other members are relative to `middle`. The left spoke is a mirror image of the right spoke.
struct WheelShape {
    ImVec2 middle;
    // The rim is the ring between these two radii, and the hub must be smaller than the inner one
    // for the spokes to show.
    float outer_radius, inner_radius;
    // Distances from the middle, straight up. Both should lie between the two radii, so that the
    // stripe stays on the rim.
    float mark_from, mark_to;  // the stripe that shows how far the wheel is turned
    // The corners in order around each spoke. The outer ends lie at the inner radius, where they
    // meet the rim.
    std::array<ImVec2, 4> right_spoke, lower_spoke;
    float hub_radius;
};

// Draws the wheel turned by the value of its axis. The look of the control stays set afterwards,
// so the caller can draw more in it and must then set another look or reset it.
void draw_wheel(Panel& panel, std::string_view id, const WheelShape& wheel) {
    panel.set_look_of(id);
    // The turn and the move below are meant for this wheel only, so the place is kept until the
    // function ends.
    const Canvas::Kept place = panel.keep_place();
    // An axis value of 1 turns the wheel by 135 degrees, and 0.5 by 67.5. The turn is given around
    // a point of the panel, so it must come before the move that makes this point the origin.
    panel.turn(135 * panel.axis(id), wheel.middle);
    panel.move(wheel.middle);
    panel.ring({0, 0}, wheel.outer_radius, wheel.inner_radius);
    // Negative y is up, so the stripe is at the top of the rim while the axis is 0.
    panel.line({{0, -wheel.mark_from}, {0, -wheel.mark_to}}, Canvas::Ink, 4);
    const Path spoke(wheel.right_spoke.begin(), wheel.right_spoke.end());
    panel.shape(reflected(spoke), Canvas::Part);
    panel.shape(spoke, Canvas::Part);
    panel.shape({wheel.lower_spoke.begin(), wheel.lower_spoke.end()}, Canvas::Part);
    // The hub is drawn last, because it covers the inner ends of the spokes.
    panel.shape(ellipse({0, 0}, wheel.hub_radius), Canvas::Part);
}

// The pedal ends with a reset, so it also ends a look that was still set before it.
void draw_pedal(Panel& panel, std::string_view id, const Box& box, float amount, std::string_view label) {
    panel.set_look_of(id);
    panel.pedal(box, amount, label);
    panel.reset_look();
}

// Four gears in an H.
void draw_gear_gate(Panel& panel) {
    constexpr ImVec2 neutral = {486, 250};
    // Offsets from neutral, with the gear as the index and 0 for neutral itself. Gear 1 is at the
    // upper left, 460 and 200, and gear 4 at the lower right, 512 and 300. They must match the
    // three lines of the H.
    constexpr ImVec2 ways[] = {{0, 0}, {-26, -50}, {-26, 50}, {26, -50}, {26, 50}};
    // A position above 4 is shown as gear 4, which keeps the index within `ways`.
    const size_t position = std::min(panel.value("gear").position, std::size(ways) - 1);

    panel.set_look_of("gear");
    panel.shape(rounded_box({420, 168}, {132, 164}, 14), Canvas::Body);
    panel.line({{460, 200}, {460, 300}}, Canvas::Faint, 7);
    panel.line({{512, 200}, {512, 300}}, Canvas::Faint, 7);
    panel.line({{460, 250}, {512, 250}}, Canvas::Faint, 7);
    // Neutral gets no number. The numbers stand 26 outside the lines: 1 and 2 at x = 434, 3 and 4
    // at x = 538.
    for (size_t gear = 1; gear < std::size(ways); ++gear) {
        const auto& [x, y] = ways[gear];
        panel.label({neutral.x + x + (x < 0 ? -26 : 26), neutral.y + y + 4}, std::to_string(gear));
    }
    const ImVec2 knob = {neutral.x + ways[position].x, neutral.y + ways[position].y};
    panel.shape(ellipse(knob, 15), panel.is_pressed("gear") ? Canvas::Lit : Canvas::Part);

    const GameControl* const gear = panel.control("gear");
    // The control can be missing, or can have fewer names than there are positions. The text is
    // "N" in both cases.
    const bool is_named = gear && position < gear->positions.size();
    panel.label({486, 358}, "GEAR " + (is_named ? gear->positions[position].name : "N"), {.size = 24});
    panel.label({486, 154}, "SHIFT LEVER");
    panel.reset_look();
}

void draw_two_gears(Panel& panel) {
    const ControlValue gear = panel.value("gear");
    // While the lever is pushed, its direction decides, and up wins over down. Otherwise the
    // position counts: 0 is the first gear and anything else the second.
    const bool is_second = gear.is_up || (!gear.is_down && gear.position != 0);
    panel.set_look_of("gear");
    panel.shape(rounded_box({511, 184}, {26, 104}, 13), Canvas::Guide);
    panel.label({550, 206}, "1", Canvas::Left);
    panel.label({550, 280}, "2", Canvas::Left);
    // The knob sits at y = 202 next to the "1" or at y = 270 next to the "2".
    panel.shape(ellipse({524, is_second ? 270.0f : 202.0f}, 15), gear.is_on ? Canvas::Lit : Canvas::Part);
    panel.label({520, 172}, "GEAR");
    panel.reset_look();
}

void draw_speaker_grille(Panel& panel, const ImVec2& middle) {
    const auto& [x, y] = middle;
    panel.shape(ellipse(middle, 34), Canvas::Part);
    for (float at = -22; at <= 22; at += 11) {
        // Half the length of a chord in a circle of radius 26, so the grid of five lines each way
        // has a round edge. It is 26 in the middle and about 13.9 at 22 from it.
        const float half = std::sqrt(26 * 26 - at * at);
        panel.line({{x + at, y - half}, {x + at, y + half}}, Canvas::Guide);
        panel.line({{x - half, y + at}, {x + half, y + at}}, Canvas::Guide);
    }
}

}  // namespace

void draw_sgnascar_panel(Panel& panel) {
    panel.line(curve({30, 86}, {210, 71.3f}, {390, 71.3f}, {570, 86}), Canvas::Guide);
    panel.round_button("start", {120, 44}, 14, "START", Panel::Beside);
    panel.round_button("view_change", {300, 44}, 14, "VIEW CHANGE", Panel::Beside);
    constexpr WheelShape wheel = {.middle = {220, 244},
                                  .outer_radius = 144,
                                  .inner_radius = 118,
                                  .mark_from = 141,
                                  .mark_to = 121,
                                  .right_spoke = {{{118, -12}, {36, -18}, {36, 16}, {118, 12}}},
                                  .lower_spoke = {{{-16, 34}, {16, 34}, {10, 118}, {-10, 118}}},
                                  .hub_radius = 40};
    draw_wheel(panel, "steering_wheel", wheel);
    // This is still drawn in the wheel's look, so it must come before the gear gate, which sets
    // its own look and resets it.
    panel.shape(ellipse(wheel.middle, 20), Canvas::Guide);
    draw_gear_gate(panel);
    draw_pedal(panel, "brake_pedal", {{140, 440}, {204, 514}}, panel.axis("brake_pedal"), "BRAKE");
    draw_pedal(panel, "gas_pedal", {{242, 426}, {290, 514}}, panel.axis("gas_pedal"), "GAS");
}

void draw_smashdrv_panel(Panel& panel) {
    panel.line(curve({40, 110}, {200, 92}, {400, 92}, {560, 110}), Canvas::Guide);
    constexpr WheelShape wheel = {.middle = {300, 228},
                                  .outer_radius = 150,
                                  .inner_radius = 124,
                                  .mark_from = 147,
                                  .mark_to = 127,
                                  .right_spoke = {{{124, -12}, {40, -18}, {40, 16}, {124, 12}}},
                                  .lower_spoke = {{{-16, 38}, {16, 38}, {10, 124}, {-10, 124}}},
                                  .hub_radius = 44};
    draw_wheel(panel, "wheel", wheel);
    // The horn sits on the hub and must be drawn after the wheel, which would cover it. It is
    // outside the wheel's kept place, so it doesn't turn.
    panel.round_button("horn", wheel.middle, 17, "", Panel::Below);
    panel.set_look_of("horn");
    // The button has an empty label, and its text stands below the wheel, whose rim ends at y =
    // 378.
    panel.label({300, 402}, "HORN  ·  START");
    // These pedals are read as switches, so they are drawn either fully pressed or not at all.
    const auto pushed = [&](std::string_view id) { return panel.is_pressed(id) ? 1.0f : 0.0f; };
    draw_pedal(panel, "brake_pedal", {{216, 452}, {286, 528}}, pushed("brake_pedal"), "BRAKE");
    draw_pedal(panel, "gas_pedal", {{330, 436}, {380, 528}}, pushed("gas_pedal"), "GAS");
}

void draw_speedup_panel(Panel& panel) {
    // The body comes first, as the speakers, buttons and wheel lie on it. Its corner radius is
    // half its height, which makes both ends round.
    panel.shape(rounded_box({0, 132}, {600, 208}, 104), Canvas::Body);
    draw_speaker_grille(panel, {158, 236});
    draw_speaker_grille(panel, {442, 236});
    panel.key_button("start", {76, 200}, "START", Panel::Above);
    panel.key_button("view", {76, 272}, "VIEW", Panel::Below);
    constexpr WheelShape wheel = {.middle = {300, 236},
                                  .outer_radius = 100,
                                  .inner_radius = 82,
                                  .mark_from = 97,
                                  .mark_to = 85,
                                  .right_spoke = {{{82, -9}, {28, -13}, {28, 11}, {82, 9}}},
                                  .lower_spoke = {{{-11, 27}, {11, 27}, {7, 82}, {-7, 82}}},
                                  .hub_radius = 31};
    draw_wheel(panel, "wheel", wheel);
    panel.reset_look();
    draw_two_gears(panel);
    // Here the brake is a switch, while the gas pedal follows an axis.
    const float brake = panel.is_pressed("brake_pedal") ? 1 : 0;
    draw_pedal(panel, "brake_pedal", {{226, 440}, {296, 514}}, brake, "BRAKE");
    draw_pedal(panel, "gas_pedal", {{340, 426}, {388, 514}}, panel.axis("gas_pedal"), "GAS");
}

// A boat's helm, with the paddle next to it.
void draw_boat_panel(Panel& panel) {
    constexpr ImVec2 hub = {220, 236};
    panel.shape(rounded_box({36, 52}, {528, 368}, 60), Canvas::Body);
    panel.set_look_of("wheel");
    {
        // The helm turns as a whole within this block. The place must be given up before the
        // paddle and the start button are drawn, or they would turn with it.
        const Canvas::Kept place = panel.keep_place();
        panel.turn(135 * panel.axis("wheel"), hub);
        // Eight spokes, from -90, which points up, to 225.
        for (float angle = -90; angle < 270; angle += 45) {
            // Each spoke starts again from the helm's place. Without this, the angles and moves
            // would add up from spoke to spoke.
            const Canvas::Kept spoke = panel.keep_place();
            panel.turn(angle, hub);
            // From here on, x runs outwards along the spoke. The bar covers 26 to 110 and the
            // handle 106 to 158, so they overlap.
            panel.move(hub);
            panel.shape(rounded_box({26, -6}, {84, 12}, 3), Canvas::Part);
            panel.shape(rounded({{{106, -7}, {150, -10}, {158, 0}, {150, 10}, {106, 7}}}, 6), Canvas::Part);
            // Only the handle that points up at rest has a stripe, which shows how far the helm is
            // turned.
            if (angle == -90) panel.line({{114, 0}, {144, 0}}, Canvas::Ink, 4);
        }
        // The spokes' moves are over and only the turn still applies, so the middle is `hub`
        // again. The ring and the hub are drawn on top of the spokes.
        panel.ring(hub, 112, 88);
        panel.shape(ellipse(hub, 32), Canvas::Part);
        panel.shape(ellipse(hub, 14), Canvas::Guide);
    }
    panel.reset_look();
    panel.round_button("paddle", {470, 236}, 34, "PADDLE", Panel::Above);
    panel.round_button("start", {470, 346}, 15, "START", Panel::Beside);
}

}  // namespace ivra
