// The settings window around its pages: tabs above, help and the keys that lead out below.
#pragma once

#include <cstdint>
#include <string>

#include "host/menu_kit/widgets.h"
#include "host/ui/menu_page.h"
#include "options/hotkeys.h"

namespace ivra {

// In the order of the tabs.
enum class MenuTab : uint8_t { Input, Display, Audio, Hotkeys, Outputs, Link, Paths, About };
constexpr int32_t menu_tabs = static_cast<int32_t>(MenuTab::About) + 1;

struct WindowTexts {
    std::string help;                     // of the item that has the focus; empty: the page's hint
    std::string keys;                     // that leave the menu
    std::string page_before, page_after;  // the pad's buttons for it, or keys
};

// True when another tab was chosen. `page`: none yet for this tab.
bool draw_settings_window(WidgetContext& widgets, MenuTab& tab, MenuPage* page, const PageSteps& steps,
                          const WindowTexts& texts);

// "Esc: back to the game    Ctrl+Q: quit"
std::string leaving_keys(const Hotkeys& hotkeys, bool plays, bool tests);

}  // namespace ivra
