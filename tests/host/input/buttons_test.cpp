/*
 * Sends presses and releases to Buttons and checks what is_held() says within a frame, after
 * end_frame() and after ignore_held().
 */
#include "host/input/buttons.h"

#include <gtest/gtest.h>

namespace ivra {
namespace {

constexpr uint32_t fire = 3;

TEST(Buttons, ShortPressIsSeenByOneFrame) {
    Buttons buttons;
    buttons.button_event(fire, true);
    buttons.button_event(fire, false);
    EXPECT_TRUE(buttons.is_held(fire));
    buttons.end_frame();
    EXPECT_FALSE(buttons.is_held(fire));
}

TEST(Buttons, OnePressedAgainInTheSameFrameStaysDown) {
    Buttons buttons;
    // The second press must cancel the release that was waiting for the end of the frame.
    for (const bool down : {true, false, true}) buttons.button_event(fire, down);
    buttons.end_frame();
    EXPECT_TRUE(buttons.is_held(fire));
    buttons.button_event(fire, true);  // a repeated event
    buttons.button_event(fire, false);
    EXPECT_FALSE(buttons.is_held(fire));
}

TEST(Buttons, ThoseThatSteeredAMenuAreIgnoredUntilLetGo) {
    Buttons buttons;
    buttons.button_event(fire, true);
    buttons.ignore_held();
    // A repeated press must not end the ignoring; only a release does.
    buttons.button_event(fire, true);
    EXPECT_FALSE(buttons.is_held(fire));
    buttons.button_event(fire, false);
    buttons.button_event(fire, true);
    EXPECT_TRUE(buttons.is_held(fire));
}

}  // namespace
}  // namespace ivra
