#include "host/menu_kit/focus.h"

#include <algorithm>
#include <utility>

namespace ivra {

void MenuFocus::begin_frame(const MenuSteps& steps) {
    right = 0;
    press = moved = false;
    drawn = 0;
    new_help.clear();
    if (items > 0) item = std::min(item, items - 1);
    if (item < 0) {  // the first step only shows where the focus is
        moved = steps.down || steps.right || steps.press;
        if (moved) item = 0;
        return;
    }
    if (steps.down && items > 0) {
        item = ((item + steps.down) % items + items) % items;
        column = 0;
        moved = true;
    }
    right = steps.right;
    press = steps.press;
}

void MenuFocus::end_frame() {
    items = drawn;
    help = std::exchange(new_help, {});
}

}  // namespace ivra
