// Panels with sticks and levers.
#include <string>

#include "host/ui/controls/panels/panel.h"

namespace ivra {

namespace {

// The octagonal opening in which a stick moves.
Path gate(const ImVec2& middle, float radius) {
    // The first corner is at 22.5 degrees and the eighth at 337.5, so flat sides, not corners,
    // face up, down, left and right.
    Path path;
    for (float angle = 22.5f; angle < 360; angle += 45)
        path.push_back(arc(middle, radius, angle, angle).front());
    return path;
}

// Draws a grip from above around the point (0, 0), with a trigger in front and a button for the thumb.
void draw_grip(Panel& panel, float radius, std::string_view trigger, float half_angle,
               std::string_view button, float button_y) {
    // The caller moves the canvas to the grip first, so all positions here are relative to its
    // middle.
    panel.shape(ellipse({0, 0}, radius), Canvas::Part);
    panel.set_look_of(trigger);
    // An angle of -90 points up, so the trigger is centred on the front. Its line is 7 wide and
    // runs 7 outside the grip's edge, which leaves a gap of 3.5.
    panel.line(arc({0, 0}, radius + 7, -90 - half_angle, -90 + half_angle),
               panel.is_pressed(trigger) ? Canvas::Lit : Canvas::Faint, 7);
    panel.set_look_of(button);
    panel.shape(ellipse({0, button_y}, 12), panel.is_pressed(button) ? Canvas::Lit : Canvas::Part);
    panel.reset_look();
}

void draw_lever(Panel& panel, std::string_view id, float x, std::string_view brake) {
    panel.shape(rounded_box({x - 12, 308}, {24, 268}, 12), Canvas::Part);
    panel.set_look_of(id);
    // Kept until the function returns, so the brake and its caption move along with the handle.
    // The slot was drawn before this and stays still.
    const Canvas::Kept place = panel.keep_place();
    // An axis value of 1 moves the handle 110 units down, and -1 moves it as far up.
    panel.move({0, 110 * panel.axis(id)});
    panel.shape(rounded_box({x - 74, 430}, {148, 38}, 19), Canvas::Part);
    panel.ridges(x - 30, 438, 22, 3, 30);
    panel.reset_look();
    if (!panel.has(brake)) return;

    const bool is_braking = panel.is_pressed(brake);
    panel.set_look_of(brake);
    // A pulled brake moves 9 units up towards the handle, whose lower edge is at 468. Its line is
    // 9 wide, so it still does not touch the handle.
    const float y = is_braking ? 475 : 484;
    panel.line(curve({x - 60, y}, {x - 20, y + 10.7f}, {x + 20, y + 10.7f}, {x + 60, y}),
               is_braking ? Canvas::Lit : Canvas::Faint, 9);
    panel.label({x - 82, 498}, "BRAKE", Canvas::Right);
    panel.reset_look();
}

}  // namespace

void draw_swracer_panel(Panel& panel) {
    panel.shape(rounded_box({20, 10}, {480, 610}, 30), Canvas::Body);
    // The two levers share one function, and the brake is named for the right one.
    draw_lever(panel, "left_lever", 130, "");
    draw_lever(panel, "right_lever", 390, "brake");
    panel.label({130, 294}, "LEFT LEVER");
    panel.label({390, 294}, "RIGHT LEVER");
    panel.round_button("boost", {260, 112}, 42, "BOOST", Panel::Above);
    panel.round_button("left_button", {160, 206}, 13, "SELECT", Panel::Below);
    panel.round_button("right_button", {360, 206}, 13, "SELECT", Panel::Below);
    panel.round_button("start", {260, 210}, 15, "START", Panel::Below);
}

void draw_von4_panel(Panel& panel) {
    const struct {
        std::string_view caption;
        float x;
        std::string prefix;
    } sticks[] = {{"LEFT-LEVER", 210, "left"}, {"RIGHT-LEVER", 450, "right"}};
    for (const auto& [caption, x, prefix] : sticks) {
        // The four ids are kept in named strings because they are used several times below. They
        // must match the names of the controls exactly, since they are put together from the
        // prefix.
        const std::string up = prefix + "_lever_up", down = prefix + "_lever_down";
        const std::string left = prefix + "_lever_left", right = prefix + "_lever_right";
        // Opposite directions pressed together cancel out. Y grows downward, so down counts as
        // positive.
        ImVec2 lean = {static_cast<float>(panel.is_pressed(right) - panel.is_pressed(left)),
                       static_cast<float>(panel.is_pressed(down) - panel.is_pressed(up))};
        // Shortens a diagonal so that it reaches about as far as a straight push: 60 * 0.72 is
        // 43.2 in both directions, or about 61 along the diagonal.
        if (lean.x != 0 && lean.y != 0) lean = {0.72f * lean.x, 0.72f * lean.y};
        const ImVec2 middle = {x, 270}, grip = {x + 60 * lean.x, 270 + 60 * lean.y};

        panel.set_look_of_any({up, down, left, right});
        panel.shape(gate(middle, 104), Canvas::Body);
        panel.shape(gate(middle, 44), Canvas::Guide);
        panel.reset_look();
        // The shaft goes from the middle of the gate to the grip. It is drawn first, so that the
        // grip covers its end.
        panel.line({middle, grip}, Canvas::Guide, 3);
        {
            const Canvas::Kept place = panel.keep_place();
            panel.move(grip);
            draw_grip(panel, 36, prefix + "_trigger", 28.65f, prefix + "_turbo", 4);
        }
        panel.label({x, 400}, caption);
        panel.trigger_legend({x, 152}, "TRIGGER", "TURBO");
    }
    panel.round_button("start", {270, 60}, 15, "START", Panel::Below);
    panel.round_button("pib", {390, 60}, 15, "P.I.B.", Panel::Below);
}

void draw_pharrier_panel(Panel& panel) {
    constexpr ImVec2 middle = {250, 340};
    // The two axes move the grip independently. With both at 1 its middle is about 122 units away,
    // still inside the circle of 130.
    const ImVec2 grip = {middle.x + 86 * panel.axis("stick_h"), middle.y + 86 * panel.axis("stick_v")};
    panel.set_look_of_any({"stick_h", "stick_v"});
    panel.shape(ellipse(middle, 130), Canvas::Body);
    panel.shape(ellipse(middle, 65), Canvas::Guide);
    // These two lines cross at {250, 340}. The numbers repeat the value of middle, so they have to
    // be changed together with it.
    panel.dashed_line({130, 340}, {370, 340});
    panel.dashed_line({250, 220}, {250, 460});
    panel.reset_look();
    panel.line({middle, grip}, Canvas::Guide, 3);
    {
        const Canvas::Kept place = panel.keep_place();
        panel.move(grip);
        draw_grip(panel, 40, "bullet", 31.5f, "missile", 8);
    }
    panel.trigger_legend({250, 196}, "BULLET", "MISSILE");
    panel.label({250, 496}, "STICK H · STICK V");
    panel.round_button("bomb", {130, 104}, 26, "BOMB", Panel::Above);
    const struct {
        std::string_view id, name;
        float x;
    } keys[] = {{"vr_l", "VR L", 240}, {"vr_r", "VR R", 310}};
    // The look set for a key also covers its name. It is reset once, after the loop, because the
    // second pass replaces the first one's look.
    for (const auto& [id, name, x] : keys) {
        panel.set_look_of(id);
        panel.cap(rounded_box({x - 17, 90}, {34, 28}, 6), {x, 104}, panel.is_pressed(id));
        panel.label({x, 136}, name, {.hangs = true});
    }
    panel.reset_look();
    panel.round_button("start", {390, 104}, 13, "START", Panel::Below);
}

// Draws the cabinet's front, not only its panel.
void draw_surfplnt_panel(Panel& panel) {
    for (const float x : {236.0f, 364.0f}) {
        panel.shape(ellipse({x, 52}, 30), Canvas::Part);
        panel.shape(ellipse({x, 52}, 18), Canvas::Guide);
    }
    panel.shape(rounded_box({186, 96}, {228, 168}, 12), Canvas::Body);
    panel.shape(rounded_box({204, 110}, {192, 140}, 8), Canvas::Guide);
    panel.shape(rounded_box({150, 292}, {300, 52}, 10), Canvas::Body);
    panel.round_button("start", {194, 318}, 10, "START", Panel::Beside);

    constexpr ImVec2 socket = {300, 318};
    panel.set_look_of("joystick");
    panel.shape(ellipse(socket, 13), Canvas::Guide);
    {
        const Canvas::Kept place = panel.keep_place();
        // Turns about the socket, so the foot of the shaft stays put while the handle tilts by up
        // to 25 degrees for axis values up to 1. The handle overlaps the top of the shaft by 6
        // units, so they stay joined.
        panel.turn(25 * panel.axis("joystick"), socket);
        panel.line({socket, {300, 254}}, Canvas::Faint, 8);
        panel.shape(rounded_box({287, 206}, {26, 54}, 12), Canvas::Part);
    }
    // The label is outside the turned block and stays upright, but it still has the joystick's
    // look.
    panel.label({300, 374}, "JOYSTICK");
    panel.reset_look();
}

}  // namespace ivra
