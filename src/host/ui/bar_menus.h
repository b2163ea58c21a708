// The menus in the menu bar. Each menu has a function here, and a row in the table in menu_bar.cpp.
#pragma once

#include <string>

#include "host/menu_kit/widgets.h"
#include "host/ui/menu_world.h"
#include "options/hotkeys.h"

namespace ivra {

// What the bar needs to know about the running game. The library uses the defaults.
struct BarStatus {
    std::string title = "Ivra";  // shown at the bar's right end
    bool paused = false;
    bool has_state = false;  // true if there is a saved state that can be loaded
};

// Everything that the functions need to draw the menus.
struct BarContext {
    WidgetContext& widgets;
    MenuWorld& world;
    const Hotkeys& hotkeys;
    const BarStatus& status;
    std::string& notice;  // a message to show after the menu is closed

    void ask(Request::What what, std::string text = {}) const {
        world.requests.push_back({what, std::move(text)});
    }
};

struct BarItem {
    bool ticked = false;
    bool enabled = true;
    std::string_view shortcut = {};
};
// True if the player has just chosen the item. Items with the same label, or without a label, need different
// numbers.
bool bar_item(std::string_view label, const BarItem& look = {}, int number = 0);
// An item that shows the hotkey's key next to its label.
bool bar_item(const BarContext& bar, Hotkey hotkey, std::string_view label, BarItem look = {});
// Begins a menu or submenu. If this returns true, the menu is open: draw its items and call end_bar_menu().
bool begin_bar_menu(const BarContext& bar, std::string_view label, bool enabled = true);
void end_bar_menu();

// The maximum width of a text in the open menu, which is half the window's width. In a submenu, it is the
// space next to the parent menu, so that the parent stays visible.
float bar_text_room();
// Shortens a name to fit into the open menu. `taken` is the width of other text in the same line.
std::string fitted_name(std::string_view name, float taken = 0);

void draw_file_menu(const BarContext& bar);
void draw_input_menu(const BarContext& bar);
void draw_display_menu(const BarContext& bar);
void draw_audio_menu(const BarContext& bar);
void draw_link_menu(const BarContext& bar);
void draw_debug_menu(const BarContext& bar);
void draw_about_menu(const BarContext& bar);

}  // namespace ivra
