#include "host/menu_kit/focus.h"

#include <algorithm>
#include <utility>

namespace ivra {

static constexpr int32_t frames_to_follow = 2;

void MenuFocus::start_at(int32_t first) {
    *this = {};
    item = first;
    bring_into_view();
}

void MenuFocus::bring_into_view() {
    moved = frames_to_follow + 1;
}

void MenuFocus::begin_frame(const MenuSteps& steps) {
    right = down = drawn = 0;
    press = false;
    moved = std::max(moved - 1, 0);
    new_help.clear();
    if (items > 0) item = std::min(item, items - 1);
    down = steps.down;
    if (item < 0) {  // the first step only shows where the focus is
        if (!down && !steps.right && !steps.press) return;
        item = 0;
        moved = frames_to_follow;
        if (!down) return;
        down -= down > 0 ? 1 : -1;  // a slow frame may have others behind it
    }
    if (down && items > 0) {
        item = ((item + down) % items + items) % items;
        column = 0;
        moved = frames_to_follow;
    }
    right = steps.right;
    press = steps.press;
}

void MenuFocus::end_frame() {
    items = drawn;
    help = std::exchange(new_help, {});
}

}  // namespace ivra
