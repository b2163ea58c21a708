/*
 * Checks that free ranges are taken from the lowest place that fits the size and alignment, and
 * that returned space joins its neighbours.
 */
#include "host/vk/memory.h"

#include <gtest/gtest.h>

namespace ivra::vk {
namespace {

using Ranges = std::map<uint64_t, uint64_t>;

TEST(FreeRanges, AreTakenFromTheFirstAndGrowTogether) {
    FreeRanges free(1000);
    EXPECT_EQ(free.take(100, 1), 0U);
    EXPECT_EQ(free.take(100, 256), 256U);
    EXPECT_EQ(free.take(100, 8), 104U);
    // The largest range left runs from 356 to 1000, which is 644 long.
    EXPECT_EQ(free.take(645, 1), std::nullopt);
    EXPECT_EQ(free.ranges(), (Ranges{{100, 4}, {204, 52}, {356, 644}}));
    free.give_back(0, 100);
    free.give_back(256, 100);
    EXPECT_EQ(free.ranges(), (Ranges{{0, 104}, {204, 796}}));
    free.give_back(104, 100);
    EXPECT_EQ(free.ranges(), (Ranges{{0, 1000}}));
}

}  // namespace
}  // namespace ivra::vk
