/*
 * Draws a keyboard, and a mouse if the player has one, scaled to fit the page, and lets the player
 * click a bound key to bind its controls anew. draw_keyboard() first finds the controls that the
 * picture can't show, because the height of their list decides how much room is left for the
 * Picture. The picture and the list both take their keys from placed_keys(), so they agree on what
 * is drawn. Positions are written in the picture's own units, and Picture::at() turns them into
 * screen positions.
 */
#include <SDL3/SDL_keycode.h>
#include <SDL3/SDL_scancode.h>

#include <algorithm>
#include <cmath>
#include <utility>

#include "host/ui/controls/page_parts.h"

namespace ivra {

namespace {

// Sizes in the picture's own units. A key is 28 wide.
constexpr float unit = 28, keyboard_width = 546, width_with_mouse = 640, picture_height = 178;
// The smallest x and y in use. The picture covers y from 110 to 288, and the origin is shifted so
// that 110 lands at its top.
constexpr ImVec2 picture_corner = {0, 110};

// Keys are identified by their place on the keyboard. Their names come from the player's layout.
struct Key {
    SDL_Scancode place;
    // In key widths, with the gap to the next key included.
    float width = 1;
    std::string_view label = {};  // empty if the label depends on the keyboard layout
    // False for keys that stay blank. Without it, their empty label would be looked up in the
    // keyboard layout.
    bool has_label = true;
};
using KeyRow = std::vector<Key>;

// The rows are built at the first call and then kept, so the returned reference stays valid. The
// widths in each row add up to 15, which is 420 units. A change to one key's width needs a
// matching change in the same row.
const std::vector<KeyRow>& key_rows() {
    // Builds a row from its first key, plain keys of width 1 whose labels come from the layout,
    // and the keys that close the row.
    const auto keys = [](Key first, std::initializer_list<SDL_Scancode> places, std::vector<Key> last) {
        KeyRow row = {first};
        for (const SDL_Scancode place : places) row.push_back({place});
        row.insert(row.end(), last.begin(), last.end());
        return row;
    };
    static const std::vector<KeyRow> rows = {
        keys({SDL_SCANCODE_ESCAPE, 1, "Esc"},
             {SDL_SCANCODE_1, SDL_SCANCODE_2, SDL_SCANCODE_3, SDL_SCANCODE_4, SDL_SCANCODE_5, SDL_SCANCODE_6,
              SDL_SCANCODE_7, SDL_SCANCODE_8, SDL_SCANCODE_9, SDL_SCANCODE_0, SDL_SCANCODE_MINUS,
              SDL_SCANCODE_EQUALS},
             {{SDL_SCANCODE_BACKSPACE, 2, "⌫"}}),
        keys({SDL_SCANCODE_TAB, 1.5f, "Tab"},
             {SDL_SCANCODE_Q, SDL_SCANCODE_W, SDL_SCANCODE_E, SDL_SCANCODE_R, SDL_SCANCODE_T, SDL_SCANCODE_Y,
              SDL_SCANCODE_U, SDL_SCANCODE_I, SDL_SCANCODE_O, SDL_SCANCODE_P, SDL_SCANCODE_LEFTBRACKET,
              SDL_SCANCODE_RIGHTBRACKET},
             {{SDL_SCANCODE_BACKSLASH, 1.5f}}),
        keys(
            {SDL_SCANCODE_CAPSLOCK, 1.75f, "Caps"},
            {SDL_SCANCODE_A, SDL_SCANCODE_S, SDL_SCANCODE_D, SDL_SCANCODE_F, SDL_SCANCODE_G, SDL_SCANCODE_H,
             SDL_SCANCODE_J, SDL_SCANCODE_K, SDL_SCANCODE_L, SDL_SCANCODE_SEMICOLON, SDL_SCANCODE_APOSTROPHE},
            {{SDL_SCANCODE_RETURN, 2.25f, "⏎"}}),
        keys({SDL_SCANCODE_LSHIFT, 2.25f, "Shift"},
             {SDL_SCANCODE_Z, SDL_SCANCODE_X, SDL_SCANCODE_C, SDL_SCANCODE_V, SDL_SCANCODE_B, SDL_SCANCODE_N,
              SDL_SCANCODE_M, SDL_SCANCODE_COMMA, SDL_SCANCODE_PERIOD, SDL_SCANCODE_SLASH},
             {{SDL_SCANCODE_RSHIFT, 2.75f, "Shift"}}),
        // The space bar is wide enough to make this row as long as the other rows.
        {{SDL_SCANCODE_LCTRL, 1.5f, "Ctrl"},
         {SDL_SCANCODE_LGUI, 1.25f, "", false},
         {SDL_SCANCODE_LALT, 1.25f, "Alt"},
         {SDL_SCANCODE_SPACE, 8.25f, "", false},
         {SDL_SCANCODE_RALT, 1.25f, "Alt"},
         {SDL_SCANCODE_RCTRL, 1.5f, "Ctrl"}}};
    return rows;
}

// `place` is the key's top left corner in the picture's units.
struct PlacedKey {
    Key key;
    ImVec2 place;
};
std::vector<PlacedKey> placed_keys() {
    // The arrow keys belong to no row. Their y values match the two lowest rows, 214 and 242, and
    // their x starts at 442, to the right of the rows' end at 434.
    std::vector<PlacedKey> keys = {{{SDL_SCANCODE_UP, 1, "↑"}, {470, 214}},
                                   {{SDL_SCANCODE_LEFT, 1, "←"}, {442, 242}},
                                   {{SDL_SCANCODE_DOWN, 1, "↓"}, {470, 242}},
                                   {{SDL_SCANCODE_RIGHT, 1, "→"}, {498, 242}}};
    float y = 130;
    for (const KeyRow& row : key_rows()) {
        float x = 14;
        for (const Key& key : row) {
            keys.push_back({key, {x, y}});
            // Tab is 1.5 wide and starts at 14, so Q starts at 14 + 42 = 56.
            x += key.width * unit;
        }
        y += unit;
    }
    return keys;
}

class Picture {
public:
    // The zoom is the largest at which the whole picture fits into the room, and the picture is
    // centred in what is left. A room of 1280 by 267 with a mouse allows 2 across but 1.5 down, so
    // the zoom is 1.5. If the list below leaves a negative height, the zoom becomes 0.
    Picture(WidgetContext& widgets, const InputContext& input, const Box& room)
        : widgets_(widgets),
          input_(input),
          width_(input.plays().has_mouse ? width_with_mouse : keyboard_width),
          zoom_(std::max(std::min(room.size().x / width_, room.size().y / picture_height), 0.0f)),
          origin_{(room.min.x + room.max.x - width_ * zoom_) / 2 - picture_corner.x * zoom_,
                  (room.min.y + room.max.y - picture_height * zoom_) / 2 - picture_corner.y * zoom_} {}

    void draw() const {
        // Without room there is nothing to draw, and ImGui's invisible buttons must not have a
        // size of zero.
        if (zoom_ <= 0) return;
        const ThemeColours& colours = widgets_.colours;
        const Box keyboard = {at({6, 120}), at({540, 278})};
        widgets_.draw_box(keyboard, widgets_.scaled(4), colours.body, colours.strong_outline);
        // The keys come before the large button below, because ImGui gives the pointer to the
        // first of two overlapping items. In the other order, the large button would take the
        // clicks on the keys.
        for (const PlacedKey& key : placed_keys()) draw_key(key);
        // A click on the drawn keyboard is meant for a key, so it must never bind a mouse button.
        ImGui::SetCursorScreenPos(keyboard.min);
        ImGui::InvisibleButton("keyboard", keyboard.size());
        if (input_.plays().has_mouse) draw_mouse();
    }

private:
    ImVec2 at(const ImVec2& point) const {
        return {origin_.x + point.x * zoom_, origin_.y + point.y * zoom_};
    }

    void draw_key(const PlacedKey& placed) const {
        const ThemeColours& colours = widgets_.colours;
        // The place is turned into a key of the current layout, since bindings and the keyboard's
        // state are compared by key.
        const uint32_t key = key_at(placed.key.place);
        const bool is_held = input_.world.keyboard.is_down(key);
        // A held key is drawn 1.5 units lower, as if pressed down.
        const ImVec2 corner = {placed.place.x, placed.place.y + (is_held ? 1.5f : 0)};
        // The box is smaller than the key's share of the grid, which leaves gaps of 3 units
        // between keys and 4 between rows. A key of width 1 is 25 by 24.
        const Box box = {at(corner), at({corner.x + placed.key.width * unit - 3, corner.y + 24})};

        // Several controls can share a key. One click then starts a capture for all of those that
        // can be mapped.
        BindingCapture::Places played;
        bool is_bound = false, is_marked = false;
        for (const ControlRow& row : input_.rows) {
            const auto is_it = [&](const Binding& binding) {
                return binding.kind == Binding::Kind::Key && binding.number == key;
            };
            if (std::ranges::none_of(row.bindings, is_it)) continue;
            is_bound = true;
            // An empty `marked` equals no place, so no key is marked then.
            is_marked |= input_.marked == row.place;
            if (row.is_mappable) played.push_back(row.place);
        }
        bool hovered = false;
        // A key without a control gets no button of its own, so a click on it goes to the large
        // button in draw().
        if (is_bound) {
            // All key buttons have the same name, so the scancode keeps their ImGui ids apart. It
            // also separates the two Shift keys.
            ImGui::PushID(placed.key.place);
            ImGui::SetCursorScreenPos(box.min);
            if (ImGui::InvisibleButton("key", box.size())) input_.start_capture(played);
            // This asks about the last item, so it must directly follow the button.
            hovered = ImGui::IsItemHovered();
            ImGui::PopID();
        }

        const bool stands_out = hovered || is_marked;
        ImDrawList& list = window_list();
        list.AddRectFilled(box.min, box.max, is_held ? colours.accent : colours.part, 4 * zoom_);
        // Hovering and marking both give the accent colour, and only a marked key also gets a line
        // twice as thick.
        list.AddRect(box.min, box.max,
                     stands_out ? colours.accent
                     : is_bound ? colours.strong_outline
                                : faded(colours.text, 0.18f),
                     4 * zoom_, ImDrawFlags_None, widgets_.hairline() * (is_marked ? 2.0f : 1.0f));
        if (!placed.key.has_label) return;
        const std::string label =
            placed.key.label.empty() ? binding_label({.number = key}, {}) : std::string(placed.key.label);
        const TextStyle style = {.size = 10 * zoom_};
        draw_text(list,
                  {(box.min.x + box.max.x - text_width(label, style)) / 2,
                   (box.min.y + box.max.y - style.size) / 2},
                  is_held    ? colours.on_accent
                  : is_bound ? colours.text
                             : colours.dim_text,
                  label, style);
    }

    // A quadratic Bézier curve. It starts where the one before it ended.
    struct Curve {
        ImVec2 control, end;
    };
    // Turns the curves into screen points: the start, then 8 points for each curve. The six curves
    // of the mouse's body give 49 points.
    std::vector<ImVec2> path(const ImVec2& start, const std::vector<Curve>& curves) const {
        std::vector<ImVec2> points = {at(start)};
        ImVec2 from = start;
        for (const auto& [control, end] : curves) {
            constexpr int steps = 8;
            for (int step = 1; step <= steps; ++step) {
                // Halfway, at t = 0.5, the weights are 0.25, 0.5 and 0.25. The first curve of the
                // body passes through x = 146 + 310 + 155.5 = 611.5 and y = 29 + 58 + 40 = 127
                // there. At t = 1 the point is exactly `end`.
                const float t = static_cast<float>(step) / steps, rest = 1 - t;
                points.push_back(at({rest * rest * from.x + 2 * rest * t * control.x + t * t * end.x,
                                     rest * rest * from.y + 2 * rest * t * control.y + t * t * end.y}));
            }
            from = end;
        }
        return points;
    }
    // ImGui fills these points as a convex shape, so an outline with a dent can't be drawn with
    // this.
    void fill(const std::vector<ImVec2>& points, Colour colour) const {
        window_list().AddConvexPolyFilled(points.data(), static_cast<int>(points.size()), colour);
    }

    void draw_mouse() const {
        const ThemeColours& colours = widgets_.colours;
        ImDrawList& list = window_list();
        // The outline runs from the top middle down the right side and back up the left side to
        // its start.
        const auto body = path({584, 116}, {{{620, 116}, {622, 160}},
                                            {{622, 195}, {622, 230}},
                                            {{622, 282}, {584, 282}},
                                            {{546, 282}, {546, 230}},
                                            {{546, 195}, {546, 160}},
                                            {{548, 116}, {584, 116}}});
        fill(body, colours.body);
        // The mouse buttons are filled after the body, which would cover them, and before the
        // outlines, which stay visible on top.
        if (ImGui::IsMouseDown(ImGuiMouseButton_Left))
            fill(path({582, 118},
                      {{{550, 120}, {548, 160}}, {{548, 168}, {548, 176}}, {{565, 176}, {582, 176}}}),
                 colours.accent);
        if (ImGui::IsMouseDown(ImGuiMouseButton_Right))
            fill(path({586, 118},
                      {{{618, 120}, {620, 160}}, {{620, 168}, {620, 176}}, {{603, 176}, {586, 176}}}),
                 colours.accent);
        list.AddPolyline(body.data(), static_cast<int>(body.size()), colours.strong_outline,
                         ImDrawFlags_Closed, 1.1f * widgets_.hairline());
        list.AddLine(at({584, 116}), at({584, 176}), colours.outline, widgets_.hairline());
        list.AddLine(at({547, 176}), at({621, 176}), colours.outline, widgets_.hairline());
        // The wheel is always drawn, and the middle button only changes its colour.
        const bool is_pressed = ImGui::IsMouseDown(ImGuiMouseButton_Middle);
        list.AddRectFilled(at({580, 132}), at({588, 154}), is_pressed ? colours.accent : colours.part,
                           4 * zoom_);
        list.AddRect(at({580, 132}), at({588, 154}), colours.strong_outline, 4 * zoom_, ImDrawFlags_None,
                     widgets_.hairline());
    }

    WidgetContext& widgets_;
    const InputContext& input_;
    // Members are initialised in the order of their declaration. The zoom needs the width and the
    // origin needs both, so this order must stay.
    const float width_, zoom_;
    const ImVec2 origin_;
};

// The controls to list below the keyboard. These are controls without a binding, controls that use the mouse,
// and controls whose keys are not drawn. Optional controls without a binding are left out.
UnseenControls unseen_controls(const InputContext& input) {
    // The drawn keys in the current layout, so that they can be compared with the numbers in the
    // bindings.
    std::vector<uint32_t> keys;
    for (const PlacedKey& placed : placed_keys()) keys.push_back(key_at(placed.key.place));
    UnseenControls unseen;
    for (size_t i = 0; i < input.rows.size(); ++i) {
        const ControlRow& row = input.rows[i];
        // One mouse binding is enough to list a control, even if it also has a drawn key, because
        // the picture of the mouse names no controls.
        const bool has_mouse = std::ranges::count(row.bindings, Binding::Kind::Mouse, &Binding::kind) != 0;
        const bool has_key = std::ranges::any_of(row.bindings, [&](const Binding& binding) {
            return binding.kind == Binding::Kind::Key && std::ranges::count(keys, binding.number) != 0;
        });
        if (row.bindings.empty() && !row.is_optional) unseen.unmapped.push_back(i);
        // Space alone is seen on the picture and needs no line. Space with a mouse button gets a
        // line, and so does F5 alone, because the picture has no F keys. A control without
        // bindings has nothing to write in a line.
        if (row.bindings.empty() || (has_key && !has_mouse)) continue;
        // `i` is an index into input.rows, so the result is only valid for the same rows.
        unseen.lines.push_back({i, row.label + " · " + bindings_label(row, {}, input.naming())});
    }
    return unseen;
}

}  // namespace

void draw_keyboard(WidgetContext& widgets, const InputContext& input, const Box& area) {
    const UnseenControls unseen = unseen_controls(input);
    const float below = unseen_height(widgets, input, unseen, area.size());
    // The picture gets the area without the strip at the bottom that the list needs.
    Picture(widgets, input, {area.min, {area.max.x, area.max.y - below}}).draw();
    draw_unseen(widgets, input, unseen, area);
}

}  // namespace ivra
