#include "host/menu_kit/focus.h"

#include <gtest/gtest.h>

namespace ivra {
namespace {

TEST(MenuFocus, StepsGoRoundAndTheFirstOnlyShowsIt) {
    const struct {
        int32_t item, items;
        MenuSteps steps;
        int32_t next;
        bool moved, press;
    } cases[] = {{-1, 5, {}, -1, false, false},
                 {-1, 5, {.down = 1}, 0, true, false},
                 {-1, 5, {.press = true}, 0, true, false},
                 {-1, 5, {.down = 3, .press = true}, 2, true, true},
                 {4, 5, {.down = 1}, 0, true, false},
                 {0, 5, {.down = -1}, 4, true, false},
                 {1, 5, {.down = -12}, 4, true, false},
                 {2, 5, {.press = true}, 2, false, true},
                 {9, 5, {}, 4, false, false},  // items have gone
                 {0, 0, {.down = 1}, 0, false, false}};
    for (const auto& c : cases) {
        MenuFocus focus;
        focus.item = c.item;
        focus.items = c.items;
        focus.begin_frame(c.steps);
        EXPECT_EQ(focus.item, c.next) << c.item << " of " << c.items << ", " << c.steps.down;
        EXPECT_EQ(focus.moved > 0, c.moved) << c.item << " of " << c.items << ", " << c.steps.down;
        EXPECT_EQ(focus.press, c.press) << c.item << " of " << c.items << ", " << c.steps.down;
    }
}

}  // namespace
}  // namespace ivra
