// The menus of the bar over the picture. Each is a function, and a row in the table of menu_bar.cpp.
#pragma once

#include <string>

#include "host/menu_kit/widgets.h"
#include "host/ui/menu_world.h"
#include "options/hotkeys.h"

namespace ivra {

// What whoever shows the bar knows of the game. The library leaves it as it is.
struct BarStatus {
    std::string title = "Ivra";  // at the bar's right end
    bool paused = false;
    bool has_state = false;  // that could be loaded
};

// What a menu is drawn with.
struct BarContext {
    WidgetContext& widgets;
    MenuWorld& world;
    const Hotkeys& hotkeys;
    const BarStatus& status;
    std::string& notice;  // shown below once the menu is closed

    void ask(Request::What what, std::string text = {}) const {
        world.requests.push_back({what, std::move(text)});
    }
};

struct BarItem {
    bool ticked = false;
    bool enabled = true;
    std::string_view shortcut = {};
};
// Labels may be any text, also empty or equal ones: `number` tells them apart. True when it was chosen.
bool bar_item(std::string_view label, const BarItem& look = {}, int number = 0);
// With the key of a hotkey beside it.
bool bar_item(const BarContext& bar, Hotkey hotkey, std::string_view label, BarItem look = {});
// Whether the menu in the menu is open. Then its items follow, and end_bar_menu().
bool begin_bar_menu(const BarContext& bar, std::string_view label, bool enabled = true);
void end_bar_menu();

// How wide a text in the open menu may be: half the window, and in a menu in the menu what there is beside
// the first one, which it would cover otherwise.
float bar_text_room();
// A name as long as that allows. `taken`: by what else stands in its line.
std::string fitted_name(std::string_view name, float taken = 0);

void draw_file_menu(const BarContext& bar);
void draw_input_menu(const BarContext& bar);
void draw_display_menu(const BarContext& bar);
void draw_audio_menu(const BarContext& bar);
void draw_link_menu(const BarContext& bar);
void draw_debug_menu(const BarContext& bar);
void draw_about_menu(const BarContext& bar);

}  // namespace ivra
