/*
 * Adds the state of a game's controls to a Canvas, and draws the controls that several panels
 * share. A drawing function passes an ID, value() finds its state, and is_pressed() and axis()
 * turn this into colours and movements. The look is shared state: it applies to what is drawn
 * after set_look_of(), until it is set again or reset. Functions that shift or turn their shapes
 * hold a Kept in a block, so that the caller's coordinates come back afterwards.
 */
#include "host/ui/controls/panels/panel.h"

#include <algorithm>
#include <cmath>

namespace ivra {

// Keeps only references to the game and the state, so both must outlive the panel.
Panel::Panel(const WidgetContext& widgets, const Game& game, const PanelState& state)
    : Canvas(widgets), game_(game), state_(state) {}

const GameControl* Panel::control(std::string_view id) const {
    const auto found = std::ranges::find(game_.controls, id, &GameControl::id);
    return found == game_.controls.end() ? nullptr : &*found;
}

ControlValue Panel::value(std::string_view id) const {
    // At rest while measuring, so that the bounds don't depend on what the player is doing.
    if (is_measuring()) return {};
    if (id == "coin") return {.is_on = state_.coin};
    if (id == "service") return {.is_on = state_.service};
    if (id == "test") return {.is_on = state_.test};
    const GameControl* const found = control(id);
    // The values have the same order as the game's controls, so the control's index selects its
    // value. An unknown ID gets an index past the end and thus a value at rest. The same happens
    // if `values` is empty or too short.
    const size_t place = found ? static_cast<size_t>(found - game_.controls.data()) : state_.values.size();
    return place < state_.values.size() ? state_.values[place] : ControlValue{};
}

float Panel::axis(std::string_view id) const {
    return std::clamp(value(id).axis, -1.0f, 1.0f);
}

bool Panel::is_highlighted(std::string_view id) const {
    // Without the first check, an empty ID would count as highlighted whenever nothing is.
    return !state_.highlight.empty() && state_.highlight == id;
}

// One pressed control is enough to light up the drawing, and one highlighted control is enough to
// highlight it. This suits drawings that stand for several IDs, such as a stick.
void Panel::set_look_of_any(std::initializer_list<std::string_view> ids) {
    set_look({.is_lit = std::ranges::any_of(ids, [&](std::string_view id) { return is_pressed(id); }),
              .is_highlighted =
                  std::ranges::any_of(ids, [&](std::string_view id) { return is_highlighted(id); })});
}

// --- Buttons

void Panel::cap(const Path& outline, const ImVec2& middle, bool is_pressed) {
    const Kept place = keep_place();
    // A pressed cap shrinks by 7% around its middle, while the ring that the caller has drawn
    // around it keeps its size.
    if (is_pressed) stretch({0.93f, 0.93f}, middle);
    shape(outline, is_pressed ? Lit : Part);
}

void Panel::round_button(std::string_view id, const ImVec2& middle, float size, std::string_view text,
                         Side side) {
    if (!has(id)) return;
    set_look_of(id);
    const auto& [x, y] = middle;
    // A size of 10 gives a cap with a radius of 14 and a ring with a radius of 19. The texts are
    // placed from this radius, so they move away from larger buttons.
    const float radius = std::round(1.4f * size);
    shape(ellipse(middle, radius + 5), Guide);
    cap(ellipse(middle, radius), middle, is_pressed(id));
    switch (side) {
        case Above: label({x, y - radius - 12}, text); break;
        case Below: label({x, y + radius + 20}, text, {.hangs = true}); break;
        case Beside: label({x + radius + 12, y + 4}, text, Left); break;
    }
    reset_look();
}

void Panel::key_button(std::string_view id, const ImVec2& middle, std::string_view text, Side side) {
    if (!has(id)) return;
    set_look_of(id);
    const auto& [x, y] = middle;
    shape(rounded_box({x - 21, y - 15}, {42, 30}, 6), Guide);
    cap(rounded_box({x - 16, y - 10}, {32, 20}, 4), middle, is_pressed(id));
    // Below is the only side that is told apart here. Beside puts the text above the key, like
    // Above.
    label({x, side == Below ? y + 32 : y - 23}, text, {.hangs = side == Below});
    reset_look();
}

// Fixed distances that match the offsets in service_buttons(). If those change, adjust these too,
// or the row will no longer be centred below the panel.
float Panel::service_buttons_middle() const {
    return has("volume_up") ? 235 : 158;
}

void Panel::service_buttons(const ImVec2& first) {
    const struct {
        std::string_view id, text;
        float x;
    } buttons[] = {{"coin", "COIN", 0}, {"service", "SERVICE", 112}, {"test", "TEST", 250}};
    const float y = first.y;
    // The next button must have at least this x, so that it doesn't cover the previous button's name. In a
    // small picture, texts stay readable and so need more of the width.
    float next = first.x;
    for (const auto& [id, text, offset] : buttons) {
        // The offset is the least distance. If the row starts at 100 and "COIN" is 80 wide, the
        // next button needs 100 + 19 + 80 + 22 = 221, so SERVICE moves from 212 to 221.
        const float x = std::max(first.x + offset, next);
        set_look_of(id);
        shape(ellipse({x, y}, 12), is_pressed(id) ? Lit : Part);
        label({x + 19, y + 6}, text, Left);
        next = x + 19 + label_width(text) + 22;
    }
    reset_look();
    // "volume_up" alone decides whether both volume keys are drawn.
    if (!has("volume_up")) return;

    const float start = std::max(first.x + 340, next);
    shape(rounded_box({start, y - 13}, {56, 26}, 6), Outline);
    const struct {
        std::string_view id, text;
        float x;
    } volume[] = {{"volume_down", "-", 3}, {"volume_up", "+", 31}};
    for (const auto& [id, text, offset] : volume) {
        set_look_of(id);
        shape(rounded_box({start + offset, y - 10}, {22, 20}, 4), is_pressed(id) ? Lit : Part);
        reset_look();
        label({start + offset + 11, y + 6}, text, {.is_bright = is_pressed(id)});
    }
    label({start + 66, y + 6}, "VOLUME", Left);
}

// --- Pedals, sticks and levers

void Panel::pedal(const Box& box, float amount, std::string_view text) {
    const ImVec2 size = box.size();
    const ImVec2 foot = {box.min.x + size.x / 2, box.max.y};
    {
        const Kept place = keep_place();
        const float down = std::clamp(amount, 0.0f, 1.0f);
        if (down > 0.005f) {
            // The plate sinks and gets flatter, as if seen tipping away. Fully pressed, it is 12
            // units lower and has 95% of its width and 70% of its height. The stretch is around
            // the foot, so the lower edge only sinks.
            move({0, 12 * down});
            stretch({1 - 0.05f * down, 1 - 0.3f * down}, foot);
        }
        line({{foot.x, box.min.y - 22}, {foot.x, box.min.y + 6}}, Guide, 3);
        const Path plate = rounded_box(box.min, size, 8);
        shape(plate, Part);
        shape(plate, Lit, 0.9f * down);
    }
    // Outside the block, so that the text stays in place while the pedal moves.
    label({foot.x, foot.y + 38}, text, {.hangs = true});
}

void Panel::stick(const std::string& prefix, const ImVec2& middle) {
    const std::string up = prefix + "up", down = prefix + "down";
    const std::string left = prefix + "left", right = prefix + "right";
    set_look_of_any({up, down, left, right});
    const auto& [x, y] = middle;
    shape(ellipse(middle, 32), Guide);
    for (const ImVec2& way : {ImVec2{0, -1}, {0, 1}, {-1, 0}, {1, 0}})
        line({{x + 8 * way.x, y + 8 * way.y}, {x + 26 * way.x, y + 26 * way.y}}, Guide);
    const auto pushed = [&](const std::string& to, const std::string& from) {
        // Opposite directions cancel out: only `to` gives 14, only `from` gives -14, and both or
        // neither give 0. On a diagonal, the knob moves by 14 on both axes.
        return 14 * static_cast<float>(is_pressed(to) - is_pressed(from));
    };
    const ImVec2 knob = {x + pushed(right, left), y + pushed(down, up)};
    line({middle, knob}, Faint, 3);
    shape(ellipse(knob, 17), Part);
    shape(ellipse(knob, 8), Guide);
    reset_look();
}

// The sign of `length` chooses the side to which the lever points. A pressed lever is drawn 9
// units lower, closer to the grip.
void Panel::hand_lever(std::string_view id, const ImVec2& start, float length) {
    const float x = start.x, y = start.y + (is_pressed(id) ? 9 : 0);
    Path lever = {{x, y + 4}};
    curve_to(lever, {x + 0.3f * length, y - 13}, {x + 0.8f * length, y - 13}, {x + length, y - 12}, 8);
    set_look_of(id);
    shape(thick(lever, 3.5f), is_pressed(id) ? Lit : Part);
    reset_look();
}

void Panel::kick_ball(const std::string& prefix, const ImVec2& middle, float top) {
    const std::string side = prefix + "kick_x", kick = prefix + "kick_y";
    // The swing keeps its sign, but a kick lifts the ball in either direction of its axis.
    const float swing = axis(side), lift = std::abs(axis(kick));
    const auto& [x, y] = middle;
    set_look_of_any({side, kick});
    line({{x, y - top}, {x, y - 38}}, Guide);
    {
        const Kept place = keep_place();
        // A positive swing gives a negative angle, which moves the ball to the right because it
        // hangs below the pivot. The lift comes after the turn and so follows the tilted line, by
        // up to 22 units.
        turn(-18 * swing, {x, y - 62});
        move({0, -22 * lift});
        line({{x, y - 62}, {x, y - 36}}, Faint, 6);
        const Path ball = ellipse(middle, 34);
        shape(ball, Part);
        // Small movements below a tenth of the range don't light up the ball.
        if (std::abs(swing) > 0.1f || lift > 0.1f) shape(ball, Lit, 0.85f);
        Path patch;
        // Five steps of 72 degrees, from -90 to 198, give the corners of the pentagon on the ball
        // and the seams that run outwards from them. An arc with equal angles serves to get a
        // single point.
        for (float angle = -90; angle < 270; angle += 72) {
            const ImVec2 inner = arc(middle, 12.92f, angle, angle).front();
            line({inner, arc(middle, 29.24f, angle, angle).front()}, Guide);
            patch.push_back(inner);
        }
        shape(patch, Guide);
    }
    label({x + 58, y + 6}, "BALL", Left);
    reset_look();
}

void Panel::ridges(float x, float y, float height, int count, float step) {
    for (int i = 0; i < count; ++i, x += step) line({{x, y}, {x, y + height}}, Guide);
}

void Panel::trigger_legend(const ImVec2& middle, std::string_view trigger, std::string_view button) {
    constexpr float mark = 7.6f;  // half the width of a mark
    constexpr std::string_view between = "  ·  ";
    const float widths[] = {label_width(trigger), label_width(between), label_width(button)};
    const float y = middle.y;
    // Centres the whole row. Each of the two marks takes 2 * `mark`, hence the 4. With texts of
    // 60, 20 and 40, the row is 120 + 30.4 wide and starts 75.2 to the left of the middle.
    float x = middle.x - (widths[0] + widths[1] + widths[2] + 4 * mark) / 2;
    label({x, y}, trigger, Left);
    // Advances to the centre of the arc. The second half of its width is added after drawing it.
    x += widths[0] + mark;
    line(arc({x, y - 0.95f}, 5.32f, 207, 333), Faint, 2);
    x += mark;
    label({x, y}, between, Left);
    x += widths[1];
    label({x, y}, button, Left);
    dot({x + widths[2] + mark, y - 5.7f}, 3.8f);
}

}  // namespace ivra
