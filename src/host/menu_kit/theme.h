// The menu's colours.
#pragma once

#include <cstdint>
#include <span>
#include <string_view>

namespace ivra {

// The lowest byte is red, followed by green, blue and alpha, as in Dear ImGui.
using Colour = uint32_t;

// Multiplies the colour's alpha by a factor from 0 to 1.
Colour faded(Colour colour, float factor);

constexpr bool is_visible(Colour colour) {
    return colour >> 24 != 0;
}

struct ThemeColours {
    Colour background;  // background of the bar, panels, lists and messages
    Colour window;      // translucent background of the menu's window
    Colour text;
    Colour soft_text;
    Colour dim_text;
    Colour divider;
    Colour outline;
    Colour hover;
    Colour accent;  // the focused item, and controls that are pressed or lit
    Colour on_accent;
    Colour control;  // buttons and choices
    Colour on_control;
    Colour warning;
    Colour body;  // fill colour of a drawn device
    Colour part;  // fill colour of the parts on a drawn device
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
// The theme with this key, or the first theme if the key is unknown.
const MenuTheme& menu_theme(std::string_view key);

}  // namespace ivra
