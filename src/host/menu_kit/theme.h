// The menu's colours.
#pragma once

#include <cstdint>
#include <span>
#include <string_view>

namespace ivra {

// Red in the lowest byte, then green, blue and alpha, as Dear ImGui has them.
using Colour = uint32_t;

// The colour with its alpha multiplied by a factor from 0 to 1.
Colour faded(Colour colour, float factor);

constexpr bool is_visible(Colour colour) {
    return colour >> 24 != 0;
}

struct ThemeColours {
    Colour background;  // of the bar, panels, lists and messages
    Colour window;      // the same, with the game shining through
    Colour text;
    Colour soft_text;
    Colour dim_text;
    Colour divider;
    Colour outline;
    Colour hover;
    Colour accent;  // focus, and whatever is pressed or lit
    Colour on_accent;
    Colour control;  // buttons and choices
    Colour on_control;
    Colour warning;
    Colour body;  // of a drawn device
    Colour part;  // of the parts on a drawn device
    Colour strong_outline;
    Colour faint_text;
    Colour title;
    Colour stroke;  // outlines of drawn panels
    Colour thin_stroke;
    Colour screen;  // the dark screen of a drawn device
};

struct MenuTheme {
    std::string_view key;  // the theme's name in the settings
    std::string_view label;
    std::string_view kind;  // a tag in the list of themes, such as "retro"; empty for the first theme
    std::string_view description;
    ThemeColours colours;
};

std::span<const MenuTheme> menu_themes();
// The theme with this key, or the first one if no theme has the key.
const MenuTheme& menu_theme(std::string_view key);

}  // namespace ivra
