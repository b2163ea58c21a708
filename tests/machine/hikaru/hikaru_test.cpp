#include <gtest/gtest.h>

#include "machine/hikaru/scripted_board.h"

namespace ivra {
namespace {

using enum Step::Kind;

// Both views of the board, from the same boot ROM.
TEST(Hikaru, EachProcessorReachesItsMemoriesAndTheOthersThroughTheBox) {
    ScriptedBoard test(
        {
            {Write32, 0xAC800000, 0x11111111},  // its own RAM
            {Write32, 0xBB000000, 0x22222222},  // framebuffer
            {Write32, 0xB4400000, 0x33333333},  // command RAM, by its mirror
            {Write32, 0xB4001000, 0x44444444},
            {Write8, 0xA0C00010, 0x55},         // backup RAM
            {Write32, 0xB4000008, 0x66666666},  // box
            {WaitFor, 0xB4000010, 0x77777777},
            {Read32, 0xB4000008},
            {Read32, 0xA0000000},  // boot ROM
            {Write32, 0xA0000000, 0},
            {Read16, 0xA0000000},
            {Read32, 0xAFFFFFF0},  // nobody there
        },
        {
            {WaitFor, 0xB0000008, 0x66666666},
            {Read32, 0xB0001000},  // command RAM
            {Read32, 0xB4000800},  // configuration
            {Write32, 0xB0000010, 0x77777777},
            {Write32, 0xAC800000, 0x88888888},
        });
    test.run_frames(1);
    EXPECT_EQ(test.word("ram-m", 0x800000), 0x11111111u);
    EXPECT_EQ(test.word("ram-s", 0x800000), 0x88888888u);
    EXPECT_EQ(test.word("fb", 0), 0x22222222u);
    EXPECT_EQ(test.word("cmdram", 0), 0x33333333u);
    EXPECT_EQ(test.word("bram", 0x10), 0x55u);
    EXPECT_EQ(test.results("ram-m", 4), (std::vector<uint32_t>{0x66666666, 0x6002D01A, 0xD01A, 0}));
    EXPECT_EQ(test.results("ram-s", 2), (std::vector<uint32_t>{0x44444444, 0x17C311DB}));
}

}  // namespace
}  // namespace ivra
