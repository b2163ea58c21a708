/*
 * Feeds DebugKeys one set of held keys per frame and checks that a key acts when it goes down, not
 * while it stays down.
 */
#include "host/render/hikaru/debug_keys.h"

#include <gtest/gtest.h>

#include <string>

namespace ivra::hikaru {
namespace {

TEST(DebugKeysTest, EachPressIsAStepAndTheLastBringsEverythingBack) {
    DebugKeys keys;
    const auto frame = [&](const std::string& held) {
        return keys.read([&](char key) { return held.find(key) != std::string::npos; });
    };
    EXPECT_TRUE(frame("").lists);
    EXPECT_FALSE(frame("3t").lists);
    EXPECT_FALSE(frame("3t").lists) << "still held";
    EXPECT_FALSE(frame("").scene.textures);
    EXPECT_TRUE(frame("3").lists);
    for (int type = 0; type < 8; ++type) {
        EXPECT_EQ(frame("y").scene.only_type, type);
        frame("");
    }
    EXPECT_EQ(frame("y").scene.only_type, -1);
    // The y is still held from the frame before, so only_type stays -1 and just the 2 is a new
    // press.
    frame("2y");
    EXPECT_EQ(keys.values(), "0|1|0|1|0|-1|0|0|0|0|");
}

}  // namespace
}  // namespace ivra::hikaru
