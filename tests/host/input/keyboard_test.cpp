/*
 * Checks which keys count as held, from one frame to the next.
 */
#include "host/input/keyboard.h"

#include <gtest/gtest.h>

namespace ivra {
namespace {

constexpr uint32_t key = 'a';

TEST(Keyboard, ShortPressIsSeenByOneFrame) {
    Keyboard keyboard;
    keyboard.key_event(key, true);
    // The key went down in this same frame, so its release has to wait for `end_frame`.
    keyboard.key_event(key, false);
    EXPECT_TRUE(keyboard.is_held(key));
    keyboard.end_frame();
    EXPECT_FALSE(keyboard.is_held(key));
}

TEST(Keyboard, KeyPressedAgainInTheSameFrameStaysDown) {
    Keyboard keyboard;
    for (const bool down : {true, false, true}) keyboard.key_event(key, down);
    keyboard.end_frame();
    EXPECT_TRUE(keyboard.is_held(key));
    // If this counted as a new press, the release after it would have to wait for the end of the
    // frame.
    keyboard.key_event(key, true);  // a repetition
    keyboard.key_event(key, false);
    EXPECT_FALSE(keyboard.is_held(key));
}

TEST(Keyboard, KeysThatSteeredAMenuAreIgnoredUntilLetGo) {
    Keyboard keyboard;
    keyboard.key_event(key, true);
    keyboard.ignore_held();
    // A repetition belongs to the ignored press. Only a release ends that.
    keyboard.key_event(key, true);
    EXPECT_FALSE(keyboard.is_held(key));
    keyboard.key_event(key, false);
    keyboard.key_event(key, true);
    EXPECT_TRUE(keyboard.is_held(key));
}

}  // namespace
}  // namespace ivra
