// A page with every widget of the kit, for show-widgets and for tests.
#pragma once

#include <imgui.h>

#include <cmath>
#include <string>
#include <vector>

#include "base/text.h"
#include "host/menu_kit/menu_kit.h"

namespace ivra {

// The widgets write the player's changes here, so the caller has to keep one object from frame to
// frame. Choices are counted from 0: a resolution of 1 is "2×". `theme` is only the choice in a
// list and does not change the theme in which the page is drawn.
struct SampleValues {
    int32_t tab = 1, resolution = 1, filtering = 2, vsync = 1, screen = 1, theme = 0, folder = 0, volume = 70;
    int32_t locked = 0, device = 0, level = -12;
    bool background = true;
    int32_t presses = 0;
};

inline std::vector<ListItem> theme_items() {
    std::vector<ListItem> items;
    for (const MenuTheme& theme : menu_themes()) {
        const ThemeColours& colours = theme.colours;
        items.push_back({.label = std::string(theme.label),
                         .detail = std::string(theme.description),
                         .tag = std::string(theme.kind),
                         .tag_pill = true,
                         .swatches = {colours.background, colours.text, colours.accent, colours.control}});
    }
    return items;
}

// Between them, the items show a plain line, one with a detail and a tag, and a disabled one whose
// name is too long for the list.
inline const std::vector<ListItem> device_items = {
    {.label = "Keyboard and mouse", .icon = Icon::WideKeyboard},
    {.label = "Player's pad", .detail = "Light guns, 2 sticks", .tag = "player 1", .icon = Icon::Pad},
    {.label = "A wheel with a very long name that no list has room for",
     .tag = "unplugged",
     .icon = Icon::Wheel,
     .disabled = true}};

// The order of the rows also decides which one show-widgets reaches with its 14 steps. A row added
// further up changes which list is open in its pictures.
inline void draw_sample_rows(WidgetContext& widgets, SampleValues& values) {
    widgets.begin_panel("3D QUALITY");
    widgets.row_choice({.label = "Internal resolution", .help = "The 3D is drawn at 1280 × 960."},
                       {"1×", "2×", "3×", "4×", "5×", "6×"}, values.resolution);
    // A row with a `note` shows its choice, but keys and pads can't change it.
    widgets.row_choice({.label = "Anisotropic filtering", .note = "set on the command line: -a"},
                       {"Off", "2×", "4×", "8×", "16×"}, values.filtering);
    widgets.row_choice({.label = "Vertical sync", .override_note = "off: this display runs below 60 Hz"},
                       {"Off", "On", "Adaptive"}, values.vsync);
    widgets.row_choice({.label = "Graphics API", .help_line = "when Ivra starts again"}, {"OpenGL", "Vulkan"},
                       values.locked);
    widgets.end_panel();

    widgets.begin_panel("SOUND");
    // The text is formatted before the slider handles its input, so a new volume shows in the text
    // one frame later.
    widgets.row_slider({.label = "Volume"}, values.volume, {0, 100}, format_text("%d %%", values.volume));
    widgets.row_slider({.label = "Woofer", .disabled = true}, values.level, {-60, 12},
                       format_text("%d dB", values.level));
    widgets.row_choice({.label = "Sound in the background",
                        .help = "Whether the game is heard while another window is in front."},
                       {"Off", "On"}, values.background);
    widgets.row_list({.label = "CRT screen"}, list_items({"None", "Monitor 29\"", "Projector 50\""}),
                     values.screen);
    widgets.row_list({.label = "Menu theme"}, theme_items(), values.theme);
    widgets.end_panel();

    widgets.begin_panel("FOLDERS");
    widgets.row_long_list({.label = "Games", .help = "Where your games lie."}, "/home/player/games/arcade",
                          {"Choose...", "Default"}, values.folder);
    values.presses += widgets.row_button({.label = "Saves"}, "/home/player/saves", "Open");
    widgets.row_value({.label = "Log"}, "/home/player/.local/state/ivra/log.txt", "IN USE");
    widgets.end_panel();
    widgets.titled_text("ABOUT",
                        "Paragraphs are wrapped at the width of the page, and may be as long as "
                        "they like: 日本語, Ελληνικά, кириллица, עברית.");
}

inline void draw_sample_controls(WidgetContext& widgets, SampleValues& values) {
    // `place` is the position of the next widget, and drawing a widget does not move it. advance()
    // goes right by the widget's width and 8, and next_line() goes back to the left edge and down
    // by the font size and 16. The 8 and the 16 are scaled.
    const ImVec2 origin = ImGui::GetCursorScreenPos();
    ImVec2 place = {origin.x, origin.y + widgets.scaled(8)};
    const auto advance = [&](const ImVec2& size) { place.x += size.x + widgets.scaled(8); };
    const auto next_line = [&] { place = {origin.x, place.y + ImGui::GetFontSize() + widgets.scaled(16)}; };
    const struct {
        const char* label;
        ButtonLook look;
    } buttons[] = {{"Map all", {Icon::StepForward, true}},
                   {"Defaults", {Icon::Reload}},
                   {"Clear all", {.icon = Icon::Close, .kind = ButtonKind::Danger}},
                   {"Quiet", {.kind = ButtonKind::Quiet}}};
    for (const auto& [label, look] : buttons) {
        values.presses += widgets.button(label, place, look);
        // The size must be asked for with the same icon that the button was drawn with, or the gap
        // to the next button would be wrong.
        advance(widgets.button_size(label, look.icon));
    }
    next_line();
    widgets.combo("device", place, widgets.scaled(190), device_items, values.device,
                  {.icon = Icon::Pad, .footnote = "Each game remembers its own devices."});
    place.x += widgets.scaled(200);
    widgets.strip_button("before", place, false);
    place.x += widgets.scaled(30);
    widgets.strip_button("after", place, true);
    next_line();
    for (const char* cap : {"Guide", "A", "⏎", "↑ ↓", "① ②"}) {
        widgets.draw_keycap(place, cap);
        advance(widgets.keycap_size(cap));
    }
    next_line();
    using Pill = WidgetContext::Pill;
    // The first pair spells out its type, from which the compiler takes the type of the two
    // others.
    for (const auto& [text, look] :
         {std::pair{"F5", Pill::Dim}, {"Ctrl+Q", Pill::Strong}, {"Pad A", Pill::Selected}}) {
        widgets.draw_pill(place, text, look);
        advance(widgets.pill_size(text));
    }
    next_line();
    ImDrawList& list = window_list();
    const float side = widgets.scaled(24);
    // Icon::Cabinets ends the loop, so an icon that comes after it in the enumeration would be
    // left out. A new line begins after every 12 icons.
    for (int i = 1; i <= static_cast<int>(Icon::Cabinets); ++i) {
        draw_icon(list, static_cast<Icon>(i), place, side, widgets.colours.text);
        place.x += side + widgets.scaled(6);
        if (i % 12 == 0) place = {origin.x, place.y + side + widgets.scaled(6)};
    }
    draw_text(list, place, widgets.colours.soft_text, "▲ ▼ ◀ ▶ ▾ ← → ↑ ↓ ↔ ↕ ⏎ ✕ ○ □ △ ‹ › − ⌫ ① ② ⑨");
    next_line();
    draw_text(list, place, widgets.colours.title, "SPACED", {.spacing = widgets.scaled(3)});
    place.x += widgets.scaled(110);
    draw_faded_bar(list, {place, {place.x + widgets.scaled(200), place.y + widgets.scaled(3)}},
                   widgets.colours.accent, 0.2f);
    const ImVec2 path[] = {{place.x, place.y + widgets.scaled(10)},
                           {place.x + widgets.scaled(200), place.y + widgets.scaled(10)},
                           {place.x + widgets.scaled(200), place.y + widgets.scaled(24)}};
    draw_dashed_path(list, path, false, widgets.colours.stroke, widgets.hairline(), widgets.scaled(6),
                     widgets.scaled(3));
    next_line();
    // The widgets were placed by hand, so ImGui's cursor is moved to the end. ImGui wants an item
    // after such a move before it counts the new position as part of the window's content, and the
    // empty Dummy() is that item.
    ImGui::SetCursorScreenPos({origin.x, place.y});
    ImGui::Dummy({0, 0});
}

// Laid out like the menu's own window.
inline void draw_sample_window(WidgetContext& widgets, SampleValues& values) {
    const ImVec2 display = ImGui::GetIO().DisplaySize;
    const MenuSize size = menu_size(display.x, display.y);
    // Rounded to whole pixels, so that edges stay sharp. In a window of 1280 × 720, the menu is
    // 1126.4 × 633.6, and its corner at (76.8, 43.2) becomes (77, 43).
    const ImVec2 corner = {std::round((display.x - size.width) / 2),
                           std::round((display.y - size.height) / 2)};
    ImGui::SetNextWindowPos(corner);
    ImGui::SetNextWindowSize({size.width, size.height});
    ImGui::Begin("Ivra", nullptr, ImGuiWindowFlags_NoDecoration | ImGuiWindowFlags_NoBackground);
    // The window has no background of its own, so this box must be drawn before everything that
    // lies on it.
    widgets.draw_box({corner, {corner.x + size.width, corner.y + size.height}}, widgets.scaled(8),
                     widgets.colours.window, widgets.colours.outline);
    const Tab tabs[] = {{"Input", Icon::PadWithCross}, {"Display", Icon::Screen},   {"Audio", Icon::Speaker},
                        {"Hotkeys", Icon::Keyboard},   {"Outputs", Icon::Lamp},     {"Link", Icon::Cabinets},
                        {"Paths", Icon::Folder},       {"About", Icon::Information}};
    // The third argument is true for 640 × 480, as 640 < 720, and false for 1280 × 720, as 1280 >
    // 1080.
    widgets.tabs(tabs, values.tab, display.x < 1.5f * display.y, {"LB", "RB"});
    const float width = ImGui::GetContentRegionAvail().x;
    // The left part gets 48 % of the width, and the right one whatever remains after the gap of
    // 14.
    ImGui::BeginChild("controls", {std::floor(width * 0.48f), 0});
    draw_sample_controls(widgets, values);
    ImGui::EndChild();
    ImGui::SameLine(0, widgets.scaled(14));
    ImGui::BeginChild("rows");
    draw_sample_rows(widgets, values);
    ImGui::EndChild();
    ImGui::End();
}

}  // namespace ivra
