/*
 * Checks the 38 bytes of a saved Z80 state by their position, and what a reset leaves in the
 * registers.
 */
#include "base/state.h"

#include <gtest/gtest.h>

#include <numeric>

#include "machine/chips/z80/z80_machine.h"

namespace ivra {
namespace {

TEST(Z80State, IsThirtyEightBytesInAFixedOrder) {
    std::vector<uint8_t> bytes(38);
    std::iota(bytes.begin(), bytes.end(), uint8_t{0x10});
    // These eight bytes are flags and the interrupt mode. They hold 1, which comes back unchanged,
    // whereas larger values may not, as shown below.
    std::fill(bytes.begin() + 28, bytes.begin() + 36, uint8_t{1});
    Z80Machine machine;
    ASSERT_TRUE(restore_state(machine.core, bytes));

    Z80Registers& regs = machine.core.regs;
    EXPECT_EQ(regs.a(), 0x10);
    EXPECT_EQ(regs.f(), 0x11);
    // The register pairs are stored with the high byte first, but SP and PC with the low byte
    // first.
    EXPECT_EQ(regs.hl, 0x1617);
    EXPECT_EQ(regs.other_bc, 0x1A1B);
    EXPECT_EQ(regs.iy, 0x2223);
    EXPECT_EQ(regs.sp, 0x2524);
    EXPECT_EQ(regs.pc, 0x2726);
    EXPECT_EQ(regs.r, 0x2B);
    EXPECT_EQ(state_of(machine.core), bytes);

    bytes[28] = 7;  // IFF1
    bytes[30] = 6;  // the interrupt mode
    ASSERT_TRUE(restore_state(machine.core, bytes));
    // Any nonzero flag is saved as 1 again, and mode 6 is reduced to 2.
    EXPECT_EQ(state_of(machine.core)[28], 1);
    EXPECT_EQ(regs.interrupt_mode, 2);

    const Z80Registers before = regs;
    EXPECT_FALSE(restore_state(machine.core, std::span(bytes).first(37)));
    EXPECT_EQ(regs, before);
}

TEST(Z80State, ResetKeepsWhatTheProcessorKeeps) {
    Z80Machine machine;
    Z80Registers& regs = machine.core.regs;
    std::vector<uint8_t> bytes(38, 0x55);
    ASSERT_TRUE(restore_state(machine.core, bytes));
    machine.core.reset();
    EXPECT_EQ(regs.af, 0xFFFF);
    EXPECT_EQ(regs.bc, 0x5555);
    EXPECT_EQ(regs.other_af, 0x5555);
    EXPECT_EQ(regs.pc, 0);
    EXPECT_FALSE(regs.iff1 || regs.halted || regs.nmi_pending);
}

}  // namespace
}  // namespace ivra
