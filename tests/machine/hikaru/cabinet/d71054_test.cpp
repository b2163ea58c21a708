/*
 * Programs a D71054 through its registers and checks when its next pulse is due, with time counted
 * in cycles from 1000.
 */
#include "machine/hikaru/cabinet/d71054.h"

#include <gtest/gtest.h>

#include <initializer_list>

namespace ivra::hikaru {
namespace {

void write(D71054& timer, std::initializer_list<std::pair<unsigned, uint8_t>> values, uint64_t now = 1000) {
    for (const auto& [number, value] : values) timer.write(number, value, now);
}

TEST(D71054, OneCounterDividesTheOther) {
    D71054 timer;
    // The control words 34 and B6 make counters 0 and 2 take the low byte of a count first, then
    // the high byte. Both get 0x100, so a pulse comes every 0x100 * 0x100 = 0x10000 cycles.
    write(timer, {{3, 0x34}, {3, 0xB6}, {0, 0x00}, {0, 0x01}, {2, 0x00}});
    EXPECT_EQ(timer.next_pulse(), D71054::never) << "the high byte is still to come";
    write(timer, {{2, 0x01}});
    EXPECT_EQ(timer.next_pulse(), 1000u + 0x10000);
    timer.take_pulse(1000 + 3 * 0x10000 + 5);  // taken late, but the next pulse is on time
    EXPECT_EQ(timer.next_pulse(), 1000u + 4 * 0x10000);
    write(timer, {{2, 0}, {2, 0}});
    EXPECT_EQ(timer.next_pulse(), 1000u + 0x100 * 0x10000) << "0 counts 65,536";
    // A new control word stops counter 0 until it gets a new count.
    write(timer, {{3, 0x34}});
    EXPECT_EQ(timer.next_pulse(), D71054::never);
}

TEST(D71054, TellsOnceWhatItDoesNotRun) {
    D71054 timer;
    write(timer, {{3, 0x34}, {3, 0xB6}, {0, 0x00}, {0, 0x01}, {2, 0x00}, {2, 0x01}});
    testing::internal::CaptureStderr();
    write(timer, {{3, 0xC2}, {3, 0x00}});
    EXPECT_EQ(testing::internal::GetCapturedStderr(),
              "ERROR: 837-13741: the D71054 set in a way that is not run\n");
    EXPECT_EQ(timer.next_pulse(), 1000u + 0x10000) << "it goes on";
}

}  // namespace
}  // namespace ivra::hikaru
