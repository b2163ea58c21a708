// Draws the settings window around a page. The tabs are at the top. The help text and the exit hints are at
// the bottom.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "host/menu_kit/widgets.h"
#include "host/ui/menu_page.h"
#include "host/ui/pages/pages.h"
#include "options/hotkeys.h"

namespace ivra {

// A hint such as "Escape: back to the game". A click on the hint does the same as the key.
struct ExitHint {
    Hotkey hotkey;
    std::string text;
};
// `plays`: true while a game runs, false in the library. `pad_kind`: if given, the hints name this pad's
// buttons instead of keys.
std::vector<ExitHint> exit_hints(const Hotkeys& hotkeys, const MenuPage& page, bool plays,
                                 std::optional<int> pad_kind = {});

struct WindowTexts {
    std::string help;  // help text of the item with the focus; empty: the page's hint is shown
    std::vector<ExitHint> exit_hints;
    std::string page_before, page_after;  // names of the pad buttons that turn the page
};

// If the player has clicked an exit hint, returns its hotkey. If the player has chosen another tab, changes
// `tab`.
std::optional<Hotkey> draw_settings_window(WidgetContext& widgets, MenuTab& tab, MenuPage& page,
                                           const PageSteps& steps, const WindowTexts& texts);

}  // namespace ivra
