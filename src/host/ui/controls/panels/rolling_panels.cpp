// The panels of ROLLing eX.tre.me, which has two cabinets. In one, the player lies on a board. In the other,
// the player sits in a seat. Only these panels are drawn in the cabinet's own colours.
#include <algorithm>
#include <span>

#include "host/ui/controls/panels/panel.h"

namespace ivra {

namespace {

// A colour with the strength at which Panel::tint applies it. blue and pale_blue hold the same
// colour at two strengths, so a change to the cabinet's blue has to be made in both.
struct Tint {
    Colour colour;
    float amount;
};
constexpr Tint blue = {IM_COL32(36, 68, 184, 255), 0.55f};
constexpr Tint pale_blue = {IM_COL32(36, 68, 184, 255), 0.3f};
constexpr Tint green = {IM_COL32(46, 180, 60, 255), 0.55f};
constexpr Tint black = {IM_COL32(6, 6, 8, 255), 0.55f};
constexpr Tint chrome = {IM_COL32(188, 192, 198, 255), 0.55f};
constexpr Tint red = {IM_COL32(200, 44, 44, 255), 0.4f};

// The tint is a state of the panel, not of the shape. It is set back to zero straight after
// drawing, or the next shape drawn without a tint of its own would still be coloured.
void tinted(Panel& panel, const Tint& tint, const Path& outline, Canvas::Style style = Canvas::Part) {
    panel.tint(tint.colour, tint.amount);
    panel.shape(outline, style);
    panel.tint(0, 0);
}

// A coloured button.
void tinted_cap(Panel& panel, const Tint& tint, std::string_view id, const Path& outline,
                const ImVec2& middle) {
    // The id decides here whether the cap is shown pressed. It does not select the look, so
    // callers make the look of the same control current before they call this.
    panel.tint(tint.colour, tint.amount);
    panel.cap(outline, middle, panel.is_pressed(id));
    panel.tint(0, 0);
}

// A lever that curves outward, and moves inward while it is pulled.
void draw_finger_lever(Panel& panel, const Tint& tint, std::string_view id, const ImVec2& start, float side) {
    // The look of id is still set when this returns, so the caller has to set another look or
    // reset it. A side of -1 mirrors the lever for the left hand, and 1 draws it for the right
    // hand.
    const bool is_pulled = panel.is_pressed(id);
    const float in = is_pulled ? 9 : 0;
    const auto& [x, y] = start;
    // The upper end stays at start and the other three points move 9 units towards the grip, so
    // the lever seems to swing on its upper end. For a right lever that starts at x = 125, the
    // lower end is at 141 at rest and at 132 while pulled.
    const Path lever = curve(start, {x + side * (20 - in), y + 8}, {x + side * (30 - in), y + 26},
                             {x + side * (16 - in), y + 44});
    panel.set_look_of(id);
    tinted(panel, tint, thick(lever, 6), is_pulled ? Canvas::Lit : Canvas::Part);
}

// The sign of place.x tells on which side of the picture the text stands, and place is the end of
// the text that is nearer to the picture. Both sets of captions are given in the coordinates that
// apply before drawn_size shrinks them.
struct Caption {
    std::string_view id, text;
    ImVec2 place;
    ImVec2 control;  // where the line from the text to the control ends
};

// Draws texts next to the picture, each with a line to its control. For a control on the handlebar,
// `Caption::control` must follow the handlebar's current angle.
void draw_captions(Panel& panel, std::span<const Caption> captions) {
    // These distances are shrunk by drawn_size like all other coordinates here: 67.742 * 0.31 is
    // 21, and 19.6129 * 0.31 is 6.08. If drawn_size changes, they must change the other way to
    // keep the same spacing.
    constexpr float middle_of_text = 19.6129f, line_height = 67.742f;
    for (const auto& [id, text, place, control] : captions) {
        // Texts on the left are aligned to their right end and texts on the right to their left
        // end. The line can then start 14 units from the text towards the picture, however long
        // the text is.
        const bool is_left = place.x < 0;
        panel.set_look_of(id);
        panel.line({{place.x + (is_left ? 14 : -14), place.y - middle_of_text}, control}, Canvas::Guide);
        panel.label(place, text, is_left ? Canvas::Right : Canvas::Left);
        // This caption has two lines. The second is put one line height below the first and keeps
        // its look and alignment, so the place under it must stay free of other captions.
        if (id == "view")
            panel.label({place.x, place.y + line_height}, "CHANGE", is_left ? Canvas::Right : Canvas::Left);
    }
    panel.reset_look();
}

// Computes where a point ends up when the canvas is turned, for things that must follow a turned
// part but are drawn outside the turn. It has to be given the same angle and the same centre as
// the matching call of Panel::turn.
class Turned {
public:
    // An arc of radius 1 that starts and ends at the same angle gives the point at that angle. Its
    // x is the cosine and its y the sine, in the angle direction that the drawing functions use.
    Turned(float degrees, const ImVec2& around)
        : along_(arc({0, 0}, 1, degrees, degrees).front()), around_(around) {}

    // The usual rotation about a centre. Example: at 20 degrees around {0, 1388}, the point {126,
    // 912} lies at {126, -476} from the centre and ends up at about {281, 984}.
    ImVec2 operator()(const ImVec2& point) const {
        const float x = point.x - around_.x, y = point.y - around_.y;
        return {around_.x + x * along_.x - y * along_.y, around_.y + x * along_.y + y * along_.x};
    }

private:
    const ImVec2 along_, around_;
};

// Both cabinets are described in large coordinates, with x = 0 on the middle line and y growing
// downward. This is the outermost scale of both, so y = 1388 ends up about 430 below the origin.
constexpr ImVec2 drawn_size = {0.31f, 0.31f};

// --- The board, from above

void draw_luge_board(Panel& panel) {
    // The two side rails come before the board because the board's edge, at about x = 366, covers
    // the inner half of rails that reach from 346 to 386.
    tinted(panel, blue, rounded_box({-386, 34}, {40, 1031}, 14), Canvas::Body);
    tinted(panel, blue, rounded_box({346, 34}, {40, 1031}, 14), Canvas::Body);
    // Just the right half is described, from the nose down to the tail end, and mirrored adds the
    // left half. The path has to begin and end at x = 0 for the halves to meet on the middle line.
    Path board = {{0, 0}};
    curve_to(board, {190, 0}, {366, 70}, {366, 300});
    board.insert(board.end(), {{360, 1071}, {0, 1071}});
    tinted(panel, green, mirrored(board), Canvas::Body);
    panel.shape(rounded({{{-304, 514}, {304, 514}, {286, 990}, {-286, 990}}}, 46), Canvas::Outline);

    tinted(
        panel, blue,
        rounded({{{-256, 74}, {0, 104}, {256, 74}, {232, 290}, {190, 454}, {-190, 454}, {-232, 290}}}, 40));
    panel.shape(rounded_box({-178, 116}, {330, 140}, 30), Canvas::Outline);
    panel.label({-13, 222}, "ROLLing", {.size = 24, .is_bright = true, .is_painted = true});
    panel.shape(ellipse({200, 150}, 32), Canvas::Guide);
    panel.label({200, 163}, "e", {.is_painted = true});
    panel.label({10, 340}, "eX.tre.me", {.is_painted = true});
    panel.label({10, 400}, "(street luge)", {.size = 14, .is_painted = true});

    Path leaf = {{0, -100}};
    curve_to(leaf, {46, -50}, {46, 50}, {0, 100});
    for (const float side : {-1.0f, 1.0f}) {
        // This must live until the end of the pass. It restores the place, so that the second leaf
        // does not start from the first one's position and angle.
        const Canvas::Kept place = panel.keep_place();
        // The move comes before the turn, so {0, 0} is the middle of the leaf and the leaf turns
        // on the spot. The sign of side makes the two leaves lean in opposite directions.
        panel.move({264 * side, 404});
        panel.turn(14 * side, {0, 0});
        tinted(panel, black, mirrored(leaf));
    }
    tinted(panel, black, rounded_box({-250, 545}, {500, 405}, 30));
    panel.shape(rounded_box({-232, 562}, {464, 371}, 20), Canvas::Guide);
}

void draw_luge_tail(Panel& panel) {
    constexpr float bumper = 64;
    // The edge runs from right to left, and both outlines below rely on this. Since the bumper and
    // the tail share these points, they meet without a gap.
    const Path edge = curve({390, 1290}, {200, 1420}, {-200, 1420}, {-390, 1290});
    Path under = edge;
    // Goes back along the edge, 64 units lower, which closes the bumper into a band. The test
    // comes before the decrement takes effect in the body, so the unsigned index handles 0 and
    // then stops.
    for (size_t i = edge.size(); i-- > 0;) under.push_back({edge[i].x, edge[i].y + bumper});
    tinted(panel, black, under);
    // The upper corners go from left to right and the edge then comes back from right to left.
    // With the edge in the other direction, the outline would cross itself.
    Path tail = {{-366, 1031}, {366, 1031}};
    tail.insert(tail.end(), edge.begin(), edge.end());
    tinted(panel, blue, tail);

    panel.shape(rounded_box({-352, 1058}, {214, 66}, 14), Canvas::Guide);
    panel.label({-245, 1106}, "ROLLing", {.size = 13, .is_painted = true});
    for (const ImVec2& radius : {ImVec2{66, 38}, {52, 30}, {22, 13}})
        panel.shape(ellipse({-262, 1222}, radius.x, radius.y), Canvas::Guide);
    panel.line({{-318, 1206}, {-206, 1238}}, Canvas::Guide);
    panel.line({{-318, 1238}, {-206, 1206}}, Canvas::Guide);
    panel.shape({{-92, 1318},
                 {-72, 1318},
                 {-58, 1334},
                 {-44, 1318},
                 {-24, 1318},
                 {-46, 1342},
                 {-24, 1366},
                 {-44, 1366},
                 {-58, 1350},
                 {-72, 1366},
                 {-92, 1366},
                 {-70, 1342}},
                Canvas::Guide);

    tinted(panel, green, ellipse({0, 1237}, 173, 72));
    tinted(panel, black, rounded_box({-78, 1226}, {156, 24}, 10));
    const struct {
        std::string_view id;
        ImVec2 middle;
    } pads[] = {{"start", {-272, 1268}}, {"view", {280, 1270}}};
    for (const auto& [id, middle] : pads) {
        panel.set_look_of(id);
        panel.shape(ellipse(middle, 40, 24), Canvas::Guide);
        tinted_cap(panel, green, id, ellipse(middle, 30, 17), middle);
    }
    panel.reset_look();
}

// Draws the handlebar as if it pointed straight ahead. The caller turns the canvas first, so no
// coordinate in here depends on the steering.
void draw_luge_handlebar(Panel& panel) {
    panel.set_look_of("handlebar");
    tinted(panel, chrome, thick({{{0, 1190}, {0, 1240}}}, 10));
    // Two curves that meet at {0, 1177}. The points before and after the meeting point have the
    // same y, so the bar passes through the middle without a kink.
    Path bar = {{-105, 1080}};
    curve_to(bar, {-105, 1140}, {-60, 1177}, {0, 1177});
    curve_to(bar, {60, 1177}, {105, 1140}, {105, 1080});
    tinted(panel, chrome, thick(bar, 11));
    tinted(panel, chrome, ellipse({0, 1196}, 40));
    panel.shape(ellipse({0, 1196}, 28), Canvas::Guide);

    const struct {
        float side;
        std::string_view brake, smash;
    } grips[] = {{-1, "left_brake", "left_smash"}, {1, "right_brake", "right_smash"}};
    for (const auto& [side, brake, smash] : grips) {
        const float x = 105 * side;
        draw_finger_lever(panel, red, brake, {125 * side, 950}, side);
        // The finger lever has left its own look set, and the button of the previous grip did the
        // same. The grip belongs to the handlebar, so the handlebar's look has to be set again for
        // both sides.
        panel.set_look_of("handlebar");
        tinted(panel, blue, rounded_box({x - 23, 910}, {46, 180}, 20));
        panel.line({{x, 950}, {x, 1072}}, Canvas::Guide);
        panel.set_look_of(smash);
        panel.shape(rounded_box({x - 21, 896}, {42, 32}, 10), Canvas::Guide);
        tinted_cap(panel, green, smash, rounded_box({x - 17, 900}, {34, 24}, 8), {x, 912});
    }
    panel.reset_look();
}

void draw_luge(Panel& panel) {
    const Canvas::Kept size = panel.keep_place();
    panel.stretch(drawn_size, {0, 0});
    draw_luge_board(panel);
    draw_luge_tail(panel);
    // The pivot is well below the hub at y = 1196, so the grips swing sideways rather than turn on
    // the spot. A point on the middle line at y = 912 moves about 163 units at 20 degrees.
    constexpr ImVec2 pivot = {0, 1388};
    const float angle = 20 * panel.axis("handlebar");
    {
        // The block ends the turn before the captions are drawn, which keeps their texts upright
        // and in place.
        const Canvas::Kept place = panel.keep_place();
        panel.turn(angle, pivot);
        draw_luge_handlebar(panel);
    }
    const Turned turned(angle, pivot);
    // Ends of lines on the handlebar pass through turned, while start and view sit on the fixed
    // tail and do not. A control that is moved from one part to the other needs its entry changed
    // too.
    const Caption captions[] = {{"left_smash", "SMASH", {-410, 876}, turned({-126, 912})},
                                {"left_brake", "BRAKE", {-410, 990}, turned({-151, 972})},
                                {"right_smash", "SMASH", {410, 876}, turned({126, 912})},
                                {"right_brake", "BRAKE", {410, 990}, turned({151, 972})},
                                {"handlebar", "HANDLEBAR", {410, 1140}, turned({99, 1140})},
                                {"start", "START", {-410, 1282}, {-312, 1268}},
                                {"view", "VIEW", {410, 1262}, {320, 1270}}};
    draw_captions(panel, captions);
}

// --- The seat and the screen in front of it, seen from behind

void draw_seated_screen(Panel& panel) {
    const Canvas::Kept place = panel.keep_place();
    // The screen gets a further scale, on top of drawn_size, so its coordinates do not match those
    // of the pedals and the seat. Here y = 842, the lower edge, means 673.6 for the other parts.
    panel.stretch({0.8f, 0.8f}, {0, 0});
    tinted(panel, blue, rounded_box({-392, 152}, {784, 690}, 20), Canvas::Body);
    tinted(panel, black, rounded_box({-356, 170}, {712, 654}, 16), Canvas::Body);
    tinted(panel, green, rounded_box({-392, 0}, {784, 152}, 44), Canvas::Body);
    tinted(panel, blue, rounded_box({-250, 18}, {500, 116}, 34));
    panel.label({0, 78}, "ROLLing", {.is_bright = true, .is_painted = true});
    panel.label({0, 122}, "eX.tre.me", {.size = 12, .is_painted = true});
    tinted(panel, black, rounded_box({-306, 186}, {612, 380}, 26));
    panel.shape(rounded_box({-288, 202}, {576, 348}, 18), Canvas::Outline);
    panel.line({{-356, 600}, {356, 600}}, Canvas::Guide);
    for (const float x : {-262.0f, 262.0f}) {
        tinted(panel, black, ellipse({x, 706}, 54));
        panel.shape(ellipse({x, 706}, 38), Canvas::Guide);
        panel.shape(ellipse({x, 706}, 14), Canvas::Guide);
    }
    tinted(panel, blue, rounded_box({-150, 652}, {300, 92}, 20));
    panel.label({0, 712}, "ROLLing", {.size = 15, .is_painted = true});
}

void draw_foot_pedals(Panel& panel) {
    const struct {
        float side;
        std::string_view brake;
    } feet[] = {{-1, "left_brake"}, {1, "right_brake"}};
    for (const auto& [side, brake] : feet) {
        // Builds an outline with four corners for either foot. The values with "in" are distances
        // from the middle line to the inner corners, those with "out" to the outer corners, and
        // side mirrors them. For the left pedal, 152 and 286 become x = -152 and x = -286.
        const auto plate = [&](float top, float top_in, float top_out, float foot, float foot_in,
                               float foot_out, float radius) {
            return rounded({{{top_in * side, top},
                             {top_out * side, top},
                             {foot_out * side, foot},
                             {foot_in * side, foot}}},
                           radius);
        };
        // The footplate is drawn before the brake's look is set, because it is not part of the
        // control and does not move.
        tinted(panel, chrome, plate(750, 140, 300, 1010, 150, 346, 10));
        for (float y = 800; y <= 980; y += 30)
            for (const float x : {176.0f, 222.0f, 268.0f})
                panel.line({{x * side, y}, {(x + 28) * side, y - 8}}, Canvas::Guide);

        panel.set_look_of(brake);
        const Canvas::Kept place = panel.keep_place();
        const bool is_pressed = panel.is_pressed(brake);
        // Squeezes the pedal towards its lower edge at y = 772, which stays where it is, while the
        // upper edge goes from 682 to 700. The stretch must come before the outline and the ribs,
        // so that both are squeezed alike.
        if (is_pressed) panel.stretch({1, 0.8f}, {0, 772});
        const Path pedal = plate(682, 152, 286, 772, 142, 298, 12);
        tinted(panel, chrome, pedal);
        if (is_pressed) panel.shape(pedal, Canvas::Lit, 0.9f);
        // Nine ribs, from 166 to 270. All these values are whole numbers that a float holds
        // exactly, so the last rib is not lost to rounding.
        for (float x = 166; x <= 270; x += 13)
            panel.line({{x * side, 694}, {(x + 2) * side, 760}}, Canvas::Guide);
        panel.reset_look();
    }
}

void draw_coin_box(Panel& panel) {
    tinted(panel, blue, rounded_box({360, 690}, {206, 350}, 14), Canvas::Body);
    panel.line({{360, 784}, {566, 784}}, Canvas::Outline);
    tinted(panel, black, rounded_box({388, 800}, {150, 214}, 10));
    for (const float x : {412.0f, 476.0f}) {
        panel.shape(rounded_box({x, 824}, {38, 62}, 6), Canvas::Guide);
        panel.line({{x + 19, 838}, {x + 19, 870}}, Canvas::Guide);
    }
    panel.shape(rounded_box({428, 926}, {70, 54}, 8), Canvas::Guide);
    const struct {
        std::string_view id;
        float x;
    } keys[] = {{"start", 418}, {"view", 508}};
    // The ring around a key reaches 36 units to each side of x. The line of the VIEW caption ends
    // at 508 + 36 = 544, so the captions in draw_seated must follow if a key is moved.
    for (const auto& [id, x] : keys) {
        panel.set_look_of(id);
        panel.shape(rounded_box({x - 36, 728}, {72, 36}, 10), Canvas::Guide);
        tinted_cap(panel, green, id, rounded_box({x - 29, 733}, {58, 26}, 8), {x, 746});
    }
    panel.reset_look();
}

void draw_seat_shell(Panel& panel) {
    // The base comes first and the shell then covers its upper part, which leaves the lower rim in
    // view.
    Path base = curve({-420, 1420}, {-250, 1537}, {250, 1537}, {420, 1420});
    base.insert(base.end(), {{372, 1380}, {-372, 1380}});
    tinted(panel, chrome, base);
    Path shell = {{0, 1250}, {250, 1250}};
    curve_to(shell, {300, 1250}, {300, 1188}, {350, 1188});
    curve_to(shell, {420, 1188}, {400, 1474}, {200, 1474});
    shell.push_back({0, 1474});
    tinted(panel, green, mirrored(shell), Canvas::Body);
    panel.shape(rounded_box({-112, 1364}, {224, 88}, 16), Canvas::Guide);
}

void draw_smash_levers(Panel& panel) {
    const struct {
        float side;
        std::string_view smash;
    } levers[] = {{-1, "left_smash"}, {1, "right_smash"}};
    for (const auto& [side, smash] : levers) {
        const float x = 382 * side;
        // The post is drawn in the plain look, before the finger lever sets the look of the
        // control. Its top at y = 1040 is hidden by the grip, which reaches down to 1054.
        tinted(panel, chrome,
               thick(curve({398 * side, 1236}, {404 * side, 1170}, {382 * side, 1110}, {x, 1040}), 13));
        // Here the finger lever and the button on top show the same control, so both react to one
        // press. The look set by this call also serves the grip and the button, until it is reset
        // below.
        draw_finger_lever(panel, blue, smash, {404 * side, 940}, side);
        tinted(panel, blue, rounded_box({x - 26, 926}, {52, 128}, 22));
        tinted(panel, blue, ellipse({x, 930}, 30, 18));
        panel.shape(ellipse({x, 928}, 20, 12), Canvas::Guide);
        tinted_cap(panel, red, smash, ellipse({x, 928}, 15, 8.5f), {x, 928});
        panel.reset_look();
    }
}

void draw_seat(Panel& panel) {
    // In this cabinet the whole seat steers, so all of it takes the look of the handlebar control.
    panel.set_look_of("handlebar");
    Path cushion = {{0, 1250}, {200, 1250}};
    curve_to(cushion, {270, 1250}, {270, 1330}, {180, 1330});
    cushion.push_back({0, 1330});
    tinted(panel, green, mirrored(cushion));
    tinted(panel, chrome, rounded_box({-180, 1246}, {24, 50}, 6));
    tinted(panel, chrome, rounded_box({156, 1246}, {24, 50}, 6));

    // The back is the right half of an outline again, and it is drawn after the cushion so that it
    // covers the cushion's upper part.
    Path back = {{0, 712}};
    curve_to(back, {120, 712}, {150, 740}, {164, 820});
    curve_to(back, {176, 900}, {256, 920}, {256, 1010});
    curve_to(back, {256, 1130}, {236, 1278}, {150, 1278});
    back.push_back({0, 1278});
    tinted(panel, blue, mirrored(back), Canvas::Body);
    panel.line(curve({-150, 850}, {-70, 880}, {70, 880}, {150, 850}), Canvas::Guide);
    panel.line(curve({-226, 960}, {-100, 1000}, {100, 1000}, {226, 960}), Canvas::Guide);
    tinted(panel, pale_blue, rounded({{{-212, 1040}, {212, 1040}, {190, 1216}, {-190, 1216}}}, 24));
    panel.line(arc({-104, 1078}, 24, -18, 234), Canvas::Guide, 3);
    panel.label({0, 1146}, "ROLLing", {.size = 15, .is_bright = true, .is_painted = true, .turns = true});
    panel.label({0, 1194}, "eX.tre.me", {.size = 11, .is_painted = true, .turns = true});
    panel.reset_look();
}

void draw_seated(Panel& panel) {
    const Canvas::Kept size = panel.keep_place();
    panel.stretch(drawn_size, {0, 0});
    draw_seated_screen(panel);
    // Joins the screen to the parts below. It starts at y = 668, a little above the screen's lower
    // edge at 673.6, so no gap shows between them.
    tinted(panel, chrome, rounded_box({-80, 668}, {160, 40}, 8));
    draw_foot_pedals(panel);
    draw_coin_box(panel);
    draw_seat_shell(panel);
    draw_smash_levers(panel);
    // The pivot is the middle of the cushion's lower edge. That edge tilts about its middle, while
    // the top of the back, 618 units higher, swings about 128 units at 12 degrees.
    constexpr ImVec2 pivot = {0, 1330};
    const float angle = 12 * panel.axis("handlebar");
    {
        // The seat is drawn last, over the shell, and is the one part inside the turn. The smash
        // levers stand still beside it.
        const Canvas::Kept place = panel.keep_place();
        panel.turn(angle, pivot);
        draw_seat(panel);
    }
    // The line to the seat is the one that must follow the turn. The texts on the right stand at
    // 640 instead of 480 because the coin box reaches to x = 566.
    const Caption captions[] = {{"left_brake", "BRAKE", {-480, 742}, {-296, 726}},
                                {"left_smash", "SMASH", {-480, 940}, {-403, 928}},
                                {"handlebar", "SEAT", {-480, 1130}, Turned(angle, pivot)({-255, 1100})},
                                {"right_brake", "BRAKE", {640, 636}, {292, 700}},
                                {"start", "START", {640, 700}, {418, 728}},
                                {"view", "VIEW", {640, 772}, {544, 746}},
                                {"right_smash", "SMASH", {640, 1230}, {403, 928}}};
    draw_captions(panel, captions);
}

}  // namespace

// A cabinet name other than "sitdown" gives the board, so a new kind of cabinet would need its own
// case here.
void draw_rollext_panel(Panel& panel) {
    panel.cabinet() == "sitdown" ? draw_seated(panel) : draw_luge(panel);
}

}  // namespace ivra
