#include "host/menu_kit/focus.h"

#include <algorithm>
#include <utility>

namespace ivra {

static constexpr int32_t frames_after_step = 2;

// Returns the index of the item that gets the focus after `right` steps to the right, or to the left if
// `right` is negative. Each step leads to the next button, up to the end of the line. Items that are not
// buttons keep the focus, because left and right may change their value.
static size_t button_beside(const std::vector<MenuFocus::Item>& items, size_t place, int32_t right) {
    const std::optional<float> line = items[place].button;
    const int32_t step = right < 0 ? -1 : 1;
    for (; line && right != 0; right -= step) {
        // To the left of the first item, this wraps to a huge number.
        const size_t next = place + static_cast<size_t>(step);
        if (next >= items.size() || items[next].button != line) break;
        place = next;
    }
    return place;
}

void MenuFocus::start_at(size_t first) {
    *this = {};
    start = first;
    bring_into_view();
}

void MenuFocus::bring_into_view() {
    frames_to_scroll = frames_after_step + 1;
}

void MenuFocus::cover() {
    is_covered = true;
    if (before) return;
    before = item_before_steps;
    if (item == 0 || is_drawn()) return;
    const auto from = std::ranges::find(drawn, item_before_steps, &Item::id);
    start = static_cast<size_t>(from - drawn.begin() + down);
    bring_into_view();
}

bool MenuFocus::is_drawn() const {
    return std::ranges::count(drawn, item, &Item::id) != 0;
}

void MenuFocus::begin_frame(const MenuSteps& steps) {
    right = down = 0;
    press = false;
    item_before_steps = item;
    const bool is_used = steps.down || steps.right || steps.press;
    frames_to_scroll = is_used ? frames_after_step : std::max(frames_to_scroll - 1, 0);
    new_help.clear();
    const std::vector<Item> items = std::exchange(drawn, {});
    // A step up from the first item wraps to a huge index. end_frame() then chooses the last item.
    if (start)
        *start += static_cast<size_t>(steps.down);
    else if (!move(items, steps))
        return;
    right = steps.right;
    press = steps.press;
}

// Moves the focus. Returns true if the focused item may use steps.right and steps.press.
bool MenuFocus::move(const std::vector<Item>& items, const MenuSteps& steps) {
    down = steps.down;
    const auto now = std::ranges::find(items, item, &Item::id);
    if (now != items.end()) {
        place = static_cast<size_t>(now - items.begin());
    } else {
        // The first step or press only selects an item. But if the press was meant for an item that has
        // disappeared, it is ignored.
        if (!down && !steps.right && (!steps.press || item != 0)) return false;
        column = 0;
        if (items.empty()) {
            start = 0;
            return false;
        }
        place = std::min(place, items.size() - 1);
        item = items[place].id;
        if (!down) return false;
        // Selecting the item has used up one step.
        down -= down > 0 ? 1 : -1;
    }
    if (down) {
        const auto count = static_cast<int32_t>(items.size());
        place = static_cast<size_t>(((static_cast<int32_t>(place) + down) % count + count) % count);
        column = 0;
    }
    place = button_beside(items, place, steps.right);
    item = items[place].id;
    return true;
}

void MenuFocus::end_frame() {
    // If the page has no item at `start`, the last item gets the focus.
    if (std::exchange(start, {}) && !drawn.empty()) item = drawn.back().id;
    if (before && !std::exchange(is_covered, false)) {
        if (!is_drawn()) {
            item = *before;
            bring_into_view();
        }
        before.reset();
    }
    help = std::exchange(new_help, {});
}

}  // namespace ivra
