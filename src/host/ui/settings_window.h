// The settings window around its pages: tabs above, help and the keys that lead out below.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "host/menu_kit/widgets.h"
#include "host/ui/menu_page.h"
#include "options/hotkeys.h"

namespace ivra {

// In the order of the tabs.
enum class MenuTab : uint8_t { Input, Display, Audio, Hotkeys, Outputs, Link, Paths, About };
constexpr int32_t menu_tabs = static_cast<int32_t>(MenuTab::About) + 1;

// "Escape: back to the game". A click on it does the same.
struct WayOut {
    Hotkey hotkey;
    std::string text;
};
std::vector<WayOut> ways_out(const Hotkeys& hotkeys, bool plays, bool tests);

struct WindowTexts {
    std::string help;  // of the item that has the focus; empty: the page's hint
    std::vector<WayOut> ways_out;
    std::string page_before, page_after;  // the pad's buttons for it, or keys
};

// Returns the way out that was clicked. `page`: none yet for this tab.
std::optional<Hotkey> draw_settings_window(WidgetContext& widgets, MenuTab& tab, MenuPage* page,
                                           const PageSteps& steps, const WindowTexts& texts);

}  // namespace ivra
