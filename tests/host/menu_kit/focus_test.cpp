/*
 * Builds a MenuFocus by hand, as if a frame had already drawn its items, and checks where
 * begin_frame() moves the focus, whether it asks for scrolling and whether a press goes through.
 */
#include "host/menu_kit/focus.h"

#include <gtest/gtest.h>

namespace ivra {
namespace {

// The items have the IDs 1, 2, 3 and so on.
TEST(MenuFocus, StepsGoRoundAndTheFirstOnlyShowsIt) {
    // An item of 0 means that no focus is shown yet, and showing it uses up one step or press. So
    // 3 steps from 0 lead to item 3, and the press that comes with them still counts.
    const struct {
        uint32_t item, items;
        MenuSteps steps;
        uint32_t next;
        bool scrolls, press;
    } cases[] = {{0, 5, {}, 0, false, false},
                 {0, 5, {.down = 1}, 1, true, false},
                 {0, 5, {.press = true}, 1, true, false},
                 {0, 5, {.down = 3, .press = true}, 3, true, true},
                 {5, 5, {.down = 1}, 1, true, false},
                 {1, 5, {.down = -1}, 5, true, false},
                 {2, 5, {.down = -12}, 5, true, false},
                 {3, 5, {.press = true}, 3, true, true},
                 {0, 0, {.down = 1}, 0, true, false}};
    for (const auto& c : cases) {
        MenuFocus focus;
        focus.item = c.item;
        for (uint32_t id = 1; id <= c.items; ++id) focus.drawn.push_back({id, {}});
        focus.begin_frame(c.steps);
        EXPECT_EQ(focus.item, c.next) << c.item << " of " << c.items << ", " << c.steps.down;
        EXPECT_EQ(focus.frames_to_scroll > 0, c.scrolls)
            << c.item << " of " << c.items << ", " << c.steps.down;
        EXPECT_EQ(focus.press, c.press) << c.item << " of " << c.items << ", " << c.steps.down;
    }
}

}  // namespace
}  // namespace ivra
