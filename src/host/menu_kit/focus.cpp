#include "host/menu_kit/focus.h"

#include <algorithm>
#include <utility>

namespace ivra {

static constexpr int32_t frames_to_follow = 2;

// As many steps to the right as the line has buttons. All other items make their own use of them.
static int32_t button_beside(const std::map<int32_t, float>& buttons, int32_t item, int32_t right) {
    const auto start = buttons.find(item);
    if (start == buttons.end()) return item;
    const int32_t step = right < 0 ? -1 : 1;
    for (; right != 0; right -= step) {
        const auto next = buttons.find(item + step);
        if (next == buttons.end() || next->second != start->second) break;
        item += step;
    }
    return item;
}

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
    const auto drawn_buttons = std::exchange(buttons, {});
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
    if (const int32_t next = button_beside(drawn_buttons, item, steps.right); next != item) {
        item = next;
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
