// Panels with a handlebar, as the rider sees it.
#include <algorithm>

#include "host/ui/controls/panels/panel.h"

namespace ivra {

namespace {

// Everything that is drawn after this call turns with the handlebar. Call keep_place() first, and delete its
// result to end the turn. `height` is the y of the bar's middle.
void turn_handlebar(Panel& panel, float height) {
    // axis() stays within -1 to 1, so the bar turns by at most 20 degrees to either side.
    panel.turn(20 * panel.axis("handlebar"), {290, height});
}

// Draws the fixed scale above the bar, so it must be called before turn_handlebar(). The arc
// reaches 28 degrees to either side of straight up, more than the bar can turn. The look of the
// handlebar stays set afterwards.
void draw_range(Panel& panel, std::string_view label) {
    panel.line(arc({290, 196}, 118, -118, -62), Canvas::Guide);
    panel.set_look_of("handlebar");
    panel.label({290, 54}, label);
}

void draw_grip(Panel& panel, float x, float y) {
    panel.shape(rounded_box({x, y}, {64, 30}, 13), Canvas::Part);
    panel.ridges(x + 12, y + 6, 18, 5, 10);
}

// Draws the handlebar, with the left grip and its brake.
void draw_bar(Panel& panel, float height, std::string_view brake) {
    panel.set_look_of("handlebar");
    Path bar = {{118, height + 16}};
    curve_to(bar, {175, height - 1}, {232, height - 7}, {290, height - 7});
    curve_to(bar, {356, height - 7}, {423, height - 1}, {490, height + 16});
    panel.shape(thick(bar, 6.5f), Canvas::Part);
    panel.shape(rounded_box({264, height - 16}, {52, 30}, 6), Canvas::Part);
    // The pointer that shows the turn on the arc of draw_range(). With a height of 196, it spans y
    // 90 to 68 and so crosses the arc, whose top is at 196 - 118 = 78.
    panel.line({{290, height - 106}, {290, height - 128}}, Canvas::Ink, 4);
    panel.reset_look();
    // Drawn after reset_look(), so that the grip doesn't light up when the handlebar turns.
    draw_grip(panel, 58, height + 1);
    panel.shape(rounded_box({122, height + 2}, {16, 28}, 4), Canvas::Part);
    // The negative length makes the lever point to the left, from x 130 to 28.
    panel.hand_lever(brake, {130, height}, -102);
}

void draw_label(Panel& panel, std::string_view id, const ImVec2& place, std::string_view text,
                Canvas::Align align = Canvas::Centre) {
    panel.set_look_of(id);
    panel.label(place, text, align);
    panel.reset_look();
}

}  // namespace

void draw_atvtrack_panel(Panel& panel) {
    Path body = {{242, 226}};
    curve_to(body, {224, 260}, {220, 320}, {238, 350});
    curve_to(body, {254, 372}, {326, 372}, {342, 350});
    curve_to(body, {360, 320}, {356, 260}, {338, 226});
    panel.shape(body, Canvas::Body);
    {
        // The inner shape is the same path, shrunk to 66% around {290, 300}. The block ends the
        // shrinking before the handlebar is drawn.
        const Canvas::Kept place = panel.keep_place();
        panel.stretch({0.66f, 0.66f}, {290, 300});
        panel.shape(body, Canvas::Guide);
    }

    draw_range(panel, "HANDLEBAR");
    // Lives until the end of the function, so the controls and texts below turn with the bar. The
    // body and the range are drawn earlier and stand still.
    const Canvas::Kept place = panel.keep_place();
    turn_handlebar(panel, 196);
    draw_bar(panel, 196, "left_brake");
    draw_label(panel, "left_brake", {94, 158}, "LEFT BRAKE");

    panel.shape(rounded_box({430, 198}, {16, 28}, 4), Canvas::Part);
    panel.shape(rounded_box({446, 188}, {44, 48}, 9), Canvas::Part);
    // START has no text here because draw_label() writes it at the end, further down than
    // round_button() would.
    panel.round_button("start", {468, 212}, 7.5f, "", Panel::Below);

    panel.set_look_of("throttle");
    draw_grip(panel, 490, 197);
    // The tint grows with the throttle: half open gives 0.45. axis() can return negative values,
    // which count as closed here.
    panel.shape(rounded_box({491, 198}, {62, 28}, 12), Canvas::Lit,
                0.9f * std::max(panel.axis("throttle"), 0.0f));
    panel.line(arc({558, 212}, 19, -62, 62), Canvas::Faint, 3.5f);
    panel.label({516, 306}, "THROTTLE");

    panel.hand_lever("right_brake", {438, 196}, 102);
    draw_label(panel, "right_brake", {488, 158}, "RIGHT BRAKE");
    draw_label(panel, "start", {468, 262}, "START");
}

void draw_radikalb_panel(Panel& panel) {
    const bool is_atari = panel.cabinet() == "atari";
    // Puts the two buttons on opposite sides: with the "atari" cabinet, START is at 290 + 102 =
    // 392 and VIEW CHANGE at 188. Otherwise they swap places.
    const float start_side = is_atari ? 1 : -1;
    panel.shape(rounded_box({140, 248}, {96, 44}, 8), Canvas::Body);
    panel.shape(rounded_box({344, 248}, {96, 44}, 8), Canvas::Body);
    const struct {
        std::string_view id, name;
        float x;
    } buttons[] = {{"start", "START", 290 + 102 * start_side},
                   {"view", "VIEW CHANGE", 290 - 102 * start_side}};
    for (const auto& [id, name, x] : buttons) {
        panel.round_button(id, {x, 270}, 9, "", Panel::Below);
        panel.set_look_of(id);
        // round_button() skips a button that the game lacks, but this text is drawn separately and
        // needs its own check.
        if (panel.has(id)) panel.label({x, 322}, name, {.hangs = true});
    }

    draw_range(panel, "HANDLE");
    {
        // While "handle_up" is on, the whole bar sits 14 units lower. The pivot, the grips and the
        // texts in this block are derived from `height`, so they move together.
        const float height = panel.is_pressed("handle_up") ? 210 : 196;
        const Canvas::Kept place = panel.keep_place();
        turn_handlebar(panel, height);
        draw_bar(panel, height, "brake");
        draw_label(panel, "brake", {58, height - 38}, "BRAKE", Canvas::Left);
        panel.set_look_of("accelerator");
        draw_grip(panel, 490, height + 1);
        // The accelerator is either on or off here, unlike the throttle of draw_atvtrack_panel(),
        // whose tint grows gradually.
        if (panel.is_pressed("accelerator"))
            panel.shape(rounded_box({491, height + 2}, {62, 28}, 12), Canvas::Lit, 0.9f);
        panel.label({522, height - 38}, "ACCELERATOR");
    }
    panel.set_look_of("handle_up");
    panel.label({290, 382}, "HANDLE UP");
    // The same control is described by a different movement, depending on the cabinet.
    if (panel.is_pressed("handle_up")) panel.label({290, 406}, is_atari ? "PUSHED DOWN" : "TILTED BACK");
    panel.reset_look();
}

}  // namespace ivra
