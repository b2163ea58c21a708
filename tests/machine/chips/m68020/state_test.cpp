/*
 * Checks what the core's saved state contains and what a reset leaves alone. The first test
 * restores a pattern of numbered bytes, so that each register's value tells its offset, then saves
 * and restores again. The second fills registers, resets the core and compares.
 */
#include "base/state.h"

#include <gtest/gtest.h>

#include <numeric>

#include "machine/chips/m68020/m68020_machine.h"

namespace ivra {
namespace {

TEST(M68020State, Is120BytesInAFixedOrder) {
    std::vector<uint8_t> bytes(120);
    std::iota(bytes.begin(), bytes.end(), uint8_t{1});
    // Byte n holds n + 1, so D0 at offset 0 reads as 0x04030201. The two flags need a proper truth
    // value instead of 0x68 and 0x69.
    bytes[103] = bytes[104] = 1;  // the flags
    std::fill(bytes.begin() + 105, bytes.begin() + 112, uint8_t{0});
    M68020Machine machine;
    M68020Registers& regs = machine.core.regs;
    ASSERT_TRUE(restore_state(machine.core, bytes));
    EXPECT_EQ(regs.d(0), 0x04030201u);
    EXPECT_EQ(regs.sp(), 0x403F3E3Du);
    EXPECT_EQ(regs.usp, 0x44434241u);
    EXPECT_EQ(regs.pc, 0x504F4E4Du);
    EXPECT_EQ(regs.caar, 0x64636261u);
    // 0x6665 becomes 0x6605.
    EXPECT_EQ(regs.sr, 0x6665 & 0xF71F);  // only the bits that exist
    EXPECT_EQ(regs.level, 0x67 & 7);
    EXPECT_TRUE(regs.nmi_pending && regs.stopped);
    EXPECT_EQ(machine.core.cycles, 0x7877767574737271u);

    const std::vector<uint8_t> saved = state_of(machine.core);
    EXPECT_EQ(saved.size(), bytes.size());
    const M68020Registers before = regs;
    regs = {};
    ASSERT_TRUE(restore_state(machine.core, saved));
    EXPECT_EQ(regs, before);
    // A state that is one byte short must be refused without touching the registers.
    EXPECT_FALSE(restore_state(machine.core, std::span(bytes).first(119)));
    EXPECT_EQ(regs, before);
}

TEST(M68020State, ResetKeepsWhatTheProcessorKeeps) {
    M68020Machine machine;
    M68020Registers& regs = machine.core.regs;
    regs.d(0) = regs.caar = regs.msp = 5;
    regs.vbr = regs.cacr = 1;
    regs.stopped = regs.nmi_pending = true;
    // User mode with interrupt mask 0, so that the 0x2700 below (supervisor mode, mask 7) must
    // come from the reset.
    machine.core.set_sr(0x0000);
    const uint64_t before = machine.core.cycles;
    machine.core.reset();
    EXPECT_EQ(machine.core.cycles, before + 6);
    EXPECT_EQ(regs.sr, 0x2700);
    EXPECT_EQ(regs.sp(), M68020Machine::stack);
    EXPECT_EQ(regs.pc, M68020Machine::program_start);
    EXPECT_EQ(regs.d(0), 5u);
    EXPECT_EQ(regs.caar, 5u);
    EXPECT_EQ(regs.msp, 5u);
    EXPECT_FALSE(regs.vbr || regs.cacr || regs.stopped || regs.nmi_pending);
}

}  // namespace
}  // namespace ivra
