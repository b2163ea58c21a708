/*
 * Draws the hotkey picture as two centred rows of key caps with a legend below them, and under
 * that the pad's hotkey button with its meaning. The caps are collected from the hotkeys anew at
 * each call: upper_caps() yields the fixed top row and lower_caps() the remaining keys. CapRow
 * measures and wraps its caps when it is built, because the total height must be known before the
 * picture can be placed. Drawing then only reads the finished layout and the keyboard's state.
 */
#include "host/ui/controls/keyboard_picture.h"

#include <SDL3/SDL_keyboard.h>

#include <algorithm>
#include <cmath>
#include <vector>

namespace ivra {

namespace {

constexpr uint32_t top_row[] = {SDLK_ESCAPE, SDLK_F1, SDLK_F2, SDLK_F3,  SDLK_F4,  SDLK_F5, SDLK_F6,
                                SDLK_F7,     SDLK_F8, SDLK_F9, SDLK_F10, SDLK_F11, SDLK_F12};

// A wider gap goes before these keys, which splits the row into Esc, F1 to F4, F5 to F8 and F9 to
// F12.
bool begins_group(uint32_t key) {
    return key == SDLK_F1 || key == SDLK_F5 || key == SDLK_F9;
}

struct Cap {
    uint32_t key;
    std::string name;
    // True if a hotkey uses the key. Such a cap looks strong, the others dim.
    bool is_ivras;
    bool begins_group = false;
};

std::vector<Cap> upper_caps(const Hotkeys& hotkeys) {
    std::vector<Cap> caps;
    for (const uint32_t key : top_row) {
        // Each slot can hold two keys, and a match with either one counts. Modifiers play no part
        // here.
        const bool is_used = std::ranges::any_of(hotkeys.slots, [&](const HotkeySlot& slot) {
            return slot.keys[0].key == key || slot.keys[1].key == key;
        });
        caps.push_back({key, cap_name(key), is_used, begins_group(key)});
    }
    return caps;
}

// The keys that hotkeys use, in the order of the hotkeys. Keys in the keyboard's top row are left out.
std::vector<Cap> lower_caps(const Hotkeys& hotkeys) {
    std::vector<Cap> caps;
    // Adds a key once only, at its first use. Ctrl+A followed by Ctrl+B gives the caps Ctrl, A, B.
    const auto add = [&](uint32_t key, std::string name) {
        if (std::ranges::count(caps, key, &Cap::key) == 0) caps.push_back({key, std::move(name), true});
    };
    for (const HotkeySlot& slot : hotkeys.slots) {
        for (const HotkeyKey& key : slot.keys) {
            // A key of 0 stands for an unused entry, so its modifiers are skipped too.
            if (key.key == 0) continue;
            // The bits cover the left and the right key, so either side gives the same single cap,
            // stored under the left key. Modifiers go in before the key they belong to.
            for (const ModifierCap& modifier : modifier_caps)
                if (key.modifiers & modifier.bits) add(modifier.key, std::string(modifier.name));
            // Only the key itself is left out if it is in the top row. Alt+F4 still adds Alt here,
            // while F4 is marked in the upper row.
            if (std::ranges::count(top_row, key.key) == 0) add(key.key, cap_name(key.key));
        }
    }
    return caps;
}

// A row of key caps, which wraps if it is too long.
class CapRow {
public:
    // The lines keep pointers into `caps`, so that vector must outlive the row and must not change
    // while the row is in use.
    CapRow(WidgetContext& widgets, const std::vector<Cap>& caps, float width) : widgets_(widgets) {
        for (const Cap& cap : caps) {
            const float cap_width = widgets.pill_size(cap.name).x;
            float gap = lines_.empty() ? 0 : widgets.scaled(cap.begins_group ? 9 : 3);
            // The first cap opens a line in any case, so a cap wider than `width` gets a line of
            // its own. With a width of 100, a line of 80, a gap of 3 and a cap of 20, the sum is
            // 103 and the cap moves to a new line without a gap.
            if (lines_.empty() || lines_.back().width + gap + cap_width > width) {
                lines_.emplace_back();
                gap = 0;
            }
            // The stored x is relative to the line's left edge, so it must be taken before the
            // line's width grows.
            lines_.back().caps.emplace_back(&cap, lines_.back().width + gap);
            lines_.back().width += gap + cap_width;
        }
    }

    size_t lines() const { return lines_.size(); }
    // A row without caps has no lines and takes up no height.
    float height() const { return static_cast<float>(lines_.size()) * line_height(); }
    float line_height() const { return ImGui::GetFontSize() + widgets_.scaled(11); }

    // `middle` is the x on which each line is centred by itself, and `y` is the top of the first
    // line.
    void draw(float middle, float y, const Keyboard& keyboard) const {
        for (const Line& line : lines_) {
            const float left = std::round(middle - line.width / 2);
            for (const auto& [cap, x] : line.caps) {
                using Pill = WidgetContext::Pill;
                // Being held comes first, so any cap can light up, even one that no hotkey uses.
                const Pill look = is_held(cap->key, keyboard) ? Pill::Selected
                                  : cap->is_ivras             ? Pill::Strong
                                                              : Pill::Dim;
                widgets_.draw_pill({left + x, y}, cap->name, look);
            }
            y += line_height();
        }
    }

private:
    struct Line {
        std::vector<std::pair<const Cap*, float>> caps;
        float width = 0;
    };

    static bool is_held(uint32_t key, const Keyboard& keyboard) {
        // A modifier's cap carries the left key, so the right key has to be looked up for the cap
        // to light up for both.
        const auto modifier = std::ranges::find(modifier_caps, key, &ModifierCap::key);
        return keyboard.is_down(key) ||
               (modifier != std::end(modifier_caps) && keyboard.is_down(modifier->right_key));
    }

    WidgetContext& widgets_;
    std::vector<Line> lines_;
};

}  // namespace

std::string cap_name(uint32_t key) {
    if (key == SDLK_RETURN) return "Enter";
    if (key == SDLK_ESCAPE) return "Esc";
    return SDL_GetKeyName(key);
}

void draw_keyboard_picture(WidgetContext& widgets, const PageColumns& columns, const Hotkeys& hotkeys,
                           const Keyboard& keyboard, std::string_view button) {
    const float width = columns.picture_width(), gap = widgets.scaled(8);
    std::vector<Cap> upper = upper_caps(hotkeys);
    const std::vector<Cap> lower = lower_caps(hotkeys);
    // If the keyboard's whole top row is too wide, only its hotkeys are shown.
    if (CapRow(widgets, upper, width).lines() > 1) {
        // The row that was measured in the condition no longer exists, so no pointer into `upper`
        // is left when its caps are erased.
        std::erase_if(upper, [](const Cap& cap) { return !cap.is_ivras; });
        // With keys missing, the group gaps would fall at odd places.
        for (Cap& cap : upper) cap.begins_group = false;
    }
    // Both rows point into `upper` and `lower` from here on, so the two vectors must stay
    // unchanged until the drawing is done.
    const CapRow first(widgets, upper, width), second(widgets, lower, width);

    const std::string_view legend = "Bright outline: Ivra's keys.";
    const std::string_view meaning = "held: the hotkey button";
    const ImVec2 cap = widgets.keycap_size(button);
    // The text gets its own width plus 1, or what the button and the gap leave free, in which case
    // it wraps.
    const float meaning_width = std::min(text_width(meaning) + 1, width - cap.x - gap);
    const float meaning_height = wrapped_height(meaning, meaning_width);
    // This is also the offset of the legend from the top of the picture.
    const float keys = first.height() + second.height() + widgets.scaled(6);
    const float above_button = keys + wrapped_height(legend, width) + widgets.scaled(10);
    const float button_height = std::max(cap.y, meaning_height);

    // The callback uses this function's locals by reference, so it must run before the function
    // returns.
    columns.draw_picture(above_button + button_height, [&](const ImVec2& place) {
        const float middle = place.x + width / 2;
        first.draw(middle, place.y, keyboard);
        second.draw(middle, place.y + first.height(), keyboard);
        draw_centred_text(window_list(), {place.x, place.y + keys}, widgets.colours.dim_text, legend, width);

        // The button, the gap and the text are centred as one group. Both are also centred on
        // `line`, whichever is taller.
        const float left = std::round(middle - (cap.x + gap + meaning_width) / 2);
        const float line = place.y + above_button + button_height / 2;
        widgets.draw_keycap({left, line - cap.y / 2}, button);
        draw_wrapped_text(window_list(), {left + cap.x + gap, line - meaning_height / 2},
                          widgets.colours.soft_text, meaning, meaning_width);
    });
}

}  // namespace ivra
