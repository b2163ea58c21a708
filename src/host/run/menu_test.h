// Opens and closes the menu, or a menu of the bar, again and again: for those who look at it.
//
//     IVRA_MENU_TEST=60 IVRA_MENU_PAGE=1 IVRA_WINDOW_SHOT=menu ./play -r lantern -n 61
#pragma once

#include <cstdint>
#include <optional>

#include "host/ui/menu.h"
#include "host/ui/menu_bar.h"

namespace ivra {

class MenuTest {
public:
    MenuTest();

    std::optional<MenuTab> page() const { return page_; }
    void after_frame(uint32_t frame, MenuBar& bar) const;
    void in_menu(const Menu& menu) const;

private:
    uint32_t every_ = 0;  // frames; 0: never
    std::optional<MenuTab> page_;
    std::optional<int32_t> bar_menu_;
};

}  // namespace ivra
