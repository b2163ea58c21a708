/*
 * Checks that outputs are numbered from 1, as bits and as levels.
 */
#include "machine/board.h"

#include <gtest/gtest.h>

#include <array>

namespace ivra {
namespace {

TEST(Board, OutputsAreCountedFromTheHighestBit) {
    constexpr std::array<uint8_t, 2> outputs = {0x80, 0x81};
    // 0x80 sets output 1, and 0x81 sets 9 and 16. Number 0 and numbers 17 to 24, beyond the two
    // bytes, must read as off.
    for (uint32_t number = 0; number <= 24; ++number)
        EXPECT_EQ(output_on(outputs, number), number == 1 || number == 9 || number == 16) << number;
}

TEST(Board, AnOutputWithoutALevelIsAtFullLevel) {
    constexpr std::array<uint8_t, 4> levels = {10, 20, 30, 40};
    EXPECT_EQ(output_level(levels, 1), 10);
    EXPECT_EQ(output_level(levels, 4), 40);
    EXPECT_EQ(output_level(levels, 5), 255);
    EXPECT_EQ(output_level({}, 1), 255);
}

}  // namespace
}  // namespace ivra
