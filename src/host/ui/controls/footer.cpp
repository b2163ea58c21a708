/*
 * Draws the strip below the controls on the input page, choosing one of three contents for each
 * frame. While a binding is being captured, it asks for the input and offers buttons to skip or
 * stop. Otherwise it shows one group of controls with its bindings and level, and if there is no
 * such group, a plain hint. Nothing is kept between frames: the state comes from `InputContext`
 * and `InputFooter`, and clicks go straight to the `BindingCapture`. The parts of a line are
 * placed by a small cursor class that moves right after each item, so widths reserved in advance
 * must match what is drawn later.
 */
#include <algorithm>
#include <cmath>
#include <numbers>

#include "host/input/devices/pad_families.h"
#include "host/ui/controls/keyboard_picture.h"
#include "host/ui/controls/page_parts.h"
#include "host/ui/player_pad.h"

namespace ivra {

namespace {

constexpr std::string_view skip = "Skip ›";

// Decides between the words "button" and "key" in prompts. A keyboard player who also has a light
// gun counts as using buttons.
bool plays_with_buttons(const EditedPlayer& player) {
    return player.plays_with != DeviceKind::Keyboard || player.gun.has_value();
}

// Tells the player how to skip a control with a pad: "Hold A". A short press of this button binds it to the
// control instead.
std::string skip_button(const InputContext& input) {
    const BindingList& press = input.world.choices.menu().bindings[static_cast<size_t>(MenuStep::Press)];
    const auto button = std::ranges::find_if(press, [](const Binding& binding) {
        return binding.kind == Binding::Kind::Pad && binding.part == Binding::Part::Button;
    });
    // An empty result means that no pad button is bound to Press. draw_asked() then leaves out the
    // key cap and reserves no width for it.
    if (button == press.end()) return {};
    const Pad* const pad = pad_in_hand(input.world);
    // The pad in hand decides how the button is named. Without one, the label follows the pad kind
    // set for the player.
    return "Hold " + pad_part_label(pad ? pad_kind(*pad) : input.plays().pad_kind, *button);
}

// Tells the player how to bind the control: "Press the key you want".
std::string prompt_for(const EditedPlayer& player, const GameControl& control, size_t list) {
    const std::string word = plays_with_buttons(player) ? "button" : "key", press = "Press the " + word;
    if (control.kind == ControlKind::Positions) {
        // From PositionList on, each list stands for one gear: PositionList + 2 asks for
        // `positions[2]`. The lists below it shift up or down instead.
        if (list >= PositionList) return press + " for gear " + control.positions[list - PositionList].name;
        return press + (list == SecondList ? " that shifts up" : " that shifts down");
    }
    if (control.kind == ControlKind::Switch) return press + " you want";
    if (control.is_pedal())
        return list == MainList ? "Press the trigger or pedal you want" : press + " you want";
    if (list != MainList) {
        // `low` only tells whether the axis is upright or level. FirstList asks for forward or
        // left, whichever end is the low one.
        const bool is_upright = control.low == ControlLow::Up || control.low == ControlLow::Down;
        const bool is_first = list == FirstList;
        return press + " for " + (is_upright ? is_first ? "forward" : "back" : is_first ? "left" : "right");
    }
    // The device is checked before the gun, so a pad player with a light gun is still told to move
    // a stick.
    const std::string move = player.plays_with == DeviceKind::Joystick ? "Move an axis"
                             : player.plays_with == DeviceKind::Pad    ? "Move a stick"
                             : player.gun                              ? "Aim the light gun"
                                                                       : "Move the mouse";
    return move + " the same way, or press a " + word + " for each direction";
}

// Draws texts, key caps and buttons from left to right, as long as there is room.
class Line {
public:
    Line(WidgetContext& widgets, const Box& area)
        : widgets_(widgets),
          x_(area.min.x),
          right_(area.max.x),
          middle_((area.min.y + area.max.y) / 2),
          height_(area.size().y),
          gap_(widgets.scaled(10)) {}

    // Never negative, because the gap after the last item can push `x_` past the right edge.
    float room() const { return std::max(right_ - x_, 0.0f); }
    float text_top() const { return std::round(middle_ - ImGui::GetFontSize() / 2); }

    // Wraps a text that is too long for one line, or shortens it if there is no room for more lines.
    // `reserved` is the width to leave free after the text.
    void text(Colour colour, std::string_view text, float reserved = 0) {
        // The gap after the text comes out of `reserved`, so callers must include it. With 300 of
        // room and 100 reserved, the text gets 200 and the items after it get 100 less the gap.
        const float width = std::max(room() - reserved, 0.0f), height = wrapped_height(text, width);
        if (text_width(text) > width && height <= height_) {
            draw_wrapped_text(window_list(), {x_, std::round(middle_ - height / 2)}, colour, text, width);
            x_ += width + gap_;
        } else {
            x_ += draw_text(window_list(), {x_, text_top()}, colour, ellipsize_text(text, width)) + gap_;
        }
    }
    void keycap(std::string_view text) {
        const ImVec2 size = widgets_.keycap_size(text);
        widgets_.draw_keycap({x_, std::round(middle_ - size.y / 2)}, text);
        // The space after a key cap is narrower than `gap_`, to tie it to the word or button that
        // follows. hint() and draw_asked() add the same 4 when they measure.
        x_ += size.x + widgets_.scaled(4);
    }
    // `filled`: the part of the button that is filled, up to 1.
    bool button(std::string_view label, double filled = 0) {
        const ImVec2 size = widgets_.button_size(label), place = {x_, std::round(middle_ - size.y / 2)};
        const bool clicked = widgets_.draw_button(label, place);
        if (filled > 0)
            window_list().AddRectFilled(place,
                                        {place.x + static_cast<float>(filled) * size.x, place.y + size.y},
                                        faded(widgets_.colours.control, 0.35f));
        x_ += size.x + gap_;
        return clicked;
    }
    // Draws a text in a frame. `level` says how much of the frame is filled, from 0 to 1.
    void box(std::string_view text, float level) {
        const ThemeColours& colours = widgets_.colours;
        const float inset = widgets_.scaled(7), width = std::min(room(), text_width(text) + 2 * inset);
        const Box box = {{x_, text_top() - widgets_.scaled(2)},
                         {x_ + width, text_top() + ImGui::GetFontSize() + widgets_.scaled(2)}};
        ImDrawList& list = window_list();
        if (level > 0.01f) {
            // Fills the whole rounded box but clips it at the level, so the left corners stay
            // round and the fill ends in a straight edge. A level of 0.5 in a box 200 wide shows
            // the left 100.
            list.PushClipRect(box.min, {box.min.x + level * width, box.max.y}, true);
            list.AddRectFilled(box.min, box.max, faded(colours.accent, 0.55f), widgets_.scaled(5));
            list.PopClipRect();
        }
        list.AddRect(box.min, box.max, colours.strong_outline, widgets_.scaled(5), ImDrawFlags_None,
                     widgets_.hairline());
        draw_text(list, {x_ + inset, text_top()}, colours.text,
                  ellipsize_text(text, std::max(width - 2 * inset, 0.0f)));
        x_ += width + gap_;
    }
    // Draws the key cap and its word together or not at all. A hint that is left out takes no
    // space, so a shorter one after it may still fit.
    void hint(const std::string& button, std::string_view word) {
        const float width = widgets_.keycap_size(button).x + widgets_.scaled(4) + text_width(word);
        if (button.empty() || width > room()) return;
        keycap(button);
        text(widgets_.colours.soft_text, word);
    }

private:
    WidgetContext& widgets_;
    float x_;
    const float right_, middle_, height_, gap_;
};

// Measures everything to the right of the prompt first, then gives the label and the prompt what
// is left. `line` is a copy, so drawing starts at the left edge of the footer.
void draw_asked(WidgetContext& widgets, const InputContext& input, const InputFooter& footer, Line line,
                const ControlRow& row) {
    const ThemeColours& colours = widgets.colours;
    BindingCapture& capture = input.capture;
    const bool asks_for_all = capture.asks_for_all();
    const bool has_pad = input.plays().plays_with == DeviceKind::Pad;
    const std::string hold = asks_for_all && has_pad ? skip_button(input) : "";
    // With a pad in hand, the cancel button is always named: inside the button's label for a
    // single control ("… cancels"), or as a key cap before "Stop" when all controls are asked for.
    const bool is_pad_in_hand = !footer.cancel_button.empty(), names_stop = asks_for_all && is_pad_in_hand;
    const std::string cancel = is_pad_in_hand ? footer.cancel_button : cap_name(SDLK_ESCAPE);
    const std::string stop = asks_for_all ? "Stop" : cancel + " cancels";
    const auto keycap_width = [&](const std::string& name) {
        return widgets.keycap_size(name).x + widgets.scaled(4);
    };
    const float gap = widgets.scaled(10);
    // This sum must follow the drawing order below: gap, seconds, gap, key cap for skipping,
    // "Skip", gap, key cap for cancelling, "Stop". If an item is added there but not here, the
    // prompt takes its space.
    float reserved = gap + widgets.button_size(stop).x;
    // A fixed sample is measured instead of the real countdown, so the reserved width doesn't
    // change with the digits.
    if (asks_for_all) reserved += text_width("6 s") + gap + widgets.button_size(skip).x + gap;
    if (!hold.empty()) reserved += keycap_width(hold);
    if (names_stop) reserved += keycap_width(cancel);

    if (asks_for_all)
        line.text(colours.accent,
                  std::to_string(capture.number() + 1) + " / " + std::to_string(capture.count()));
    // The label gets at most half of the room, so that the prompt keeps some. With 600 of room and
    // 200 reserved it may use 300; with 400 reserved, only 200.
    line.text(colours.accent, row.label, std::max(reserved, line.room() / 2));
    constexpr double period = 1.6e9;  // ns; how fast the prompt pulses
    // Reducing the time to one period first keeps the cosine's argument small and precise. The
    // wave goes from 1 to -1 and back, which fades the prompt between 1 and 0.45.
    const double wave =
        std::cos(2 * std::numbers::pi * std::fmod(static_cast<double>(input.now), period) / period);
    const uint32_t refused = capture.refused_key();
    const std::string prompt =
        refused ? cap_name(refused) + " is a hotkey: press another key"
                : prompt_for(input.plays(), input.table[row.place.control].control, row.place.list);
    line.text(faded(colours.accent, static_cast<float>(0.725 + 0.275 * wave)), prompt, reserved);
    if (asks_for_all) {
        constexpr uint64_t second = 1'000'000'000;
        // Rounds up, so 2.1 seconds show as 3, and 0 appears only when no time is left.
        const uint64_t left = (capture.time_left(input.now) + second - 1) / second;
        line.text(colours.dim_text, std::to_string(left) + " s");
        if (!hold.empty()) line.keycap(hold);
        if (line.button(skip, capture.skip_held(input.now))) capture.skip(input.now);
        if (names_stop) line.keycap(cancel);
    }
    if (line.button(stop)) capture.stop();
}

void draw_group(WidgetContext& widgets, const InputContext& input, Line line, const ControlGroup& group) {
    std::string bindings;
    for (const size_t row : group.rows)
        bindings += (bindings.empty() ? "" : "  ") +
                    bindings_label(input.rows[row], input.capture.asked(), input.naming());
    // The 24 covers the box's two insets of 7 and the gap of 10 after the name, so the bindings
    // fit without being cut. Long bindings are limited to half of the room, which leaves the other
    // half to the name.
    line.text(widgets.colours.accent, group.name,
              std::min(text_width(bindings) + widgets.scaled(24), line.room() / 2));
    line.box(bindings, group.level);
    // The menu steps act on the marked control, so the hints would be wrong for a group that is
    // only hovered or lit.
    if (!group.is_marked) return;
    line.hint(step_hint(input.world, MenuStep::Press), "change");
    line.hint(step_hint(input.world, MenuStep::Clear), "clear");
    line.hint(step_hint(input.world, MenuStep::Default), "reset");
}

// Finds the group that the footer shows. Tries these groups in turn:
//     the group that has the focus
//     the group under the mouse pointer
//     of the groups that are lit, the one that the player operated last
// Null if there is none.
const ControlGroup* group_to_show(const InputContext& input, const InputFooter& footer) {
    const auto marked = std::ranges::find(input.groups, true, &ControlGroup::is_marked);
    if (marked != input.groups.end()) return &*marked;
    // An index past the end counts as no hover, and the search goes on to the lit groups.
    if (footer.hovered && *footer.hovered < input.groups.size()) return &input.groups[*footer.hovered];
    const ControlGroup* last = nullptr;
    // If two lit groups moved at the same time, the earlier one in the list wins. The result
    // points into `input.groups`, so it is valid only until the groups are rebuilt.
    for (const ControlGroup& group : input.groups)
        if (group.is_lit && (!last || group.moved > last->moved)) last = &group;
    return last;
}

}  // namespace

std::string input_hint(const InputFooter& footer) {
    if (footer.is_test) return "Testing: each control lights up, the menu stays still.";
    const std::string hint(footer.lights_up);
    // `lights_up` is a whole sentence, while `to_change` is only the start of one: "Click a name"
    // becomes "Click a name to change it."
    return footer.to_change.empty() ? hint : hint + " " + std::string(footer.to_change) + " to change it.";
}

void draw_input_footer(WidgetContext& widgets, const InputContext& input, const Box& area,
                       const InputFooter& footer) {
    const Line line(widgets, area);
    if (const auto& asked = input.capture.asked()) {
        const auto row = std::ranges::find(input.rows, *asked, &ControlRow::place);
        // If the control being asked for is not among the current rows, the footer goes on as if
        // nothing were asked.
        if (row != input.rows.end()) return draw_asked(widgets, input, footer, line, *row);
    }
    if (const ControlGroup* const group = group_to_show(input, footer))
        return draw_group(widgets, input, line, *group);
    const std::string hint = input_hint(footer);
    const float width = area.size().x, top = area.min.y + (area.size().y - wrapped_height(hint, width)) / 2;
    draw_wrapped_text(window_list(), {area.min.x, top}, widgets.colours.soft_text, hint, width);
}

}  // namespace ivra
