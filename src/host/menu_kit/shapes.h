// Draws the menu's texts and shapes. Positions are in pixels. Invisible colours draw nothing.
#pragma once

#include <imgui.h>

#include <span>
#include <string>
#include <string_view>

#include "host/menu_kit/theme.h"

namespace ivra {

// The draw list of the current Dear ImGui window.
inline ImDrawList& window_list() {
    return *ImGui::GetWindowDrawList();
}

// --- Texts
// Texts may contain these symbols, which are drawn as shapes: ▲ ▼ ◀ ▶ ▾ ← → ↑ ↓ ↔ ↕ ⏎ ✕ ○ □ △ ‹ › − ⌫ ① to ⑨.

struct TextStyle {
    float size = 0;     // 0 for the current font size
    float spacing = 0;  // extra space between letters
};
float text_width(std::string_view text, const TextStyle& style = {});
// Draws a text with its top left corner at `place`. Returns the text's width.
float draw_text(ImDrawList& list, const ImVec2& place, Colour colour, std::string_view text,
                const TextStyle& style = {});

// These functions wrap a text into lines that are no wider than `width`.
float wrapped_height(std::string_view text, float width);
void draw_wrapped_text(ImDrawList& list, const ImVec2& place, Colour colour, std::string_view text,
                       float width);
// Like draw_wrapped_text(), but centres each line.
void draw_centred_text(ImDrawList& list, const ImVec2& place, Colour colour, std::string_view text,
                       float width);

// The text itself if it fits, otherwise its beginning and "...".
std::string ellipsize_text(std::string_view text, float width);
// Like ellipsize_text(), but puts "..." in the middle. Use this for names and folders that differ at the end.
std::string shorten_middle(std::string_view text, float width);

// --- Boxes whose corners are cut off
struct Box {
    ImVec2 min, max;

    ImVec2 size() const { return {max.x - min.x, max.y - min.y}; }
    Box grown(float by) const { return {{min.x - by, min.y - by}, {max.x + by, max.y + by}}; }
};
void fill_box(ImDrawList& list, const Box& box, float cut, Colour colour);
void outline_box(ImDrawList& list, const Box& box, float cut, Colour colour, float thickness);
// Fills a box. Its corners can be cut off on the left, on the right, or on both sides.
void fill_segment(ImDrawList& list, const Box& box, float cut, bool cut_left, bool cut_right, Colour colour);

// --- Lines
// Draws a bar that fades out at both ends. Each fade takes up `fraction` of the bar's length.
void draw_faded_bar(ImDrawList& list, const Box& bar, Colour colour, float fraction);
void draw_dashed_path(ImDrawList& list, std::span<const ImVec2> points, bool closed, Colour colour,
                      float thickness, float dash, float gap);

}  // namespace ivra
