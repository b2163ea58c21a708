/*
 * Restores the 68000 registers from a hand-made array of 84 bytes, saves them and restores them
 * again, to pin down the layout of a saved state.
 */
#include "base/state.h"

#include <gtest/gtest.h>

#include <numeric>

#include "machine/chips/m68000/m68000_machine.h"

namespace ivra {
namespace {

TEST(M68000State, IsEightyFourBytesInAFixedOrder) {
    std::vector<uint8_t> bytes(84);
    // Byte n holds n + 1, so a value tells its place and byte order: the first four bytes give
    // 0x04030201, lowest byte first.
    std::iota(bytes.begin(), bytes.begin() + 78, uint8_t{1});
    std::copy_n("\xFF\xFF", 2, bytes.begin() + 72);  // SR
    bytes[78] = 0x0C;                                // interrupt level 4, and a bit that is ignored
    bytes[79] = 1;
    bytes[80] = 7;  // stopped
    M68000Machine machine;
    ASSERT_TRUE(restore_state(machine.core.regs, bytes));

    const M68000Registers before = machine.core.regs;
    EXPECT_EQ(before.r[0], 0x04030201u);
    EXPECT_EQ(before.r[15], 0x403F3E3Du);
    EXPECT_EQ(before.other_sp, 0x44434241u);
    EXPECT_EQ(before.instruction_address(), 0x48474645u);
    // All 16 bits were given as ones, but only some of them are kept.
    EXPECT_EQ(before.sr, 0xA71F);
    EXPECT_EQ(before.ir, 0x4C4B);
    EXPECT_EQ(before.irc, 0x4E4D);
    EXPECT_EQ(before.level, 4);
    EXPECT_TRUE(before.nmi_pending && before.stopped && !before.halted);

    const std::vector<uint8_t> saved = state_of(machine.core.regs);
    EXPECT_EQ(saved.size(), 84u);
    machine.core.regs = {};
    // One byte short is refused, and the registers stay untouched.
    EXPECT_FALSE(restore_state(machine.core.regs, std::span(saved).first(83)));
    EXPECT_EQ(machine.core.regs, M68000Registers{});
    ASSERT_TRUE(restore_state(machine.core.regs, saved));
    EXPECT_EQ(machine.core.regs, before);
}

}  // namespace
}  // namespace ivra
