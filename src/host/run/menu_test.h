// For developers: opens and closes the menu, or a menu of the menu bar, every few frames.
//
//     IVRA_MENU_TEST=60 IVRA_MENU_PAGE=1 IVRA_WINDOW_SHOT=menu ./play -r lantern -n 61
//
// It can also press keys in the menu, one after the other, until an Escape closes the menu. When the menu
// opens again, the test goes on with the next key:
//
//     IVRA_MENU_TEST=60 IVRA_MENU_KEYS="Down Down Right Escape Left Escape" ./play -r lantern
#pragma once

#include <cstdint>
#include <optional>
#include <sstream>

#include "host/ui/menus.h"

namespace ivra {

class MenuTest {
public:
    MenuTest();

    std::optional<MenuTab> page() const { return page_; }
    void after_frame(uint32_t frame, Menus& menus) const;
    void in_menu(Menus& menus);

private:
    uint32_t every_ = 0;  // opens the menu after this many frames; 0: never
    std::optional<MenuTab> page_;
    std::optional<int32_t> bar_menu_;
    std::istringstream keys_;  // names of the keys still to be pressed
};

}  // namespace ivra
