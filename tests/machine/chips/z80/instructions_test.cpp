// Tests cases that the public step tests can't cover, since a step test runs only one instruction.
#include "machine/chips/z80/instructions.h"

#include <gtest/gtest.h>

#include "machine/chips/z80/z80_machine.h"

namespace ivra {
namespace {

using namespace z80;

TEST(Z80Instructions, OfSeveralPrefixesTheLastCounts) {
    Z80Machine machine{0xFD, 0xDD, 0xDD, 0x21, 0x34, 0x12};  // LD IX,0x1234
    EXPECT_EQ(machine.core.step(), 4u + 4u + 14u);
    EXPECT_EQ(machine.core.regs.ix, 0x1234);
    EXPECT_EQ(machine.core.regs.iy, 0);
    EXPECT_EQ(machine.core.regs.r, 4);
}

TEST(Z80Instructions, PrefixBeforeEdAndUnknownEdCostTime) {
    Z80Machine machine{0xDD, 0xED, 0x6A, 0xED, 0x00};  // ADC HL,HL
    machine.core.regs.ix = 1;
    machine.core.regs.hl = 0x0100;
    EXPECT_EQ(machine.core.step(), 4u + 15u);
    EXPECT_EQ(machine.core.regs.hl, 0x0200);
    EXPECT_EQ(machine.core.regs.ix, 1);
    const Z80Registers before = machine.core.regs;
    EXPECT_EQ(machine.core.step(), 8u);
    EXPECT_EQ(machine.core.regs.af, before.af);
}

TEST(Z80Instructions, AStepEndsInMemoryFullOfPrefixes) {
    Z80Machine machine;
    machine.memory.fill(0xDD);
    EXPECT_GE(machine.core.step(), 4u * 0x10000);
}

// SCF copies bits 3 and 5 of A to F. If the previous instruction has not computed any flags, SCF copies the
// bits of A | F instead. NOP and POP AF, for example, don't compute flags.
TEST(Z80Instructions, ScfTellsWhetherFlagsWereComputed) {
    struct Case {
        std::initializer_list<uint8_t> before;
        uint8_t seen;
    };
    for (const Case& c : {Case{{0x00}, 0x28}, Case{{0xB7}, 0x00}, Case{{0xF1}, 0x28}, Case{{0x37}, 0x00}}) {
        Z80Machine machine(c.before);
        machine.put(0x8001, {0x37});
        machine.core.regs.af = 0x0028;
        machine.core.regs.sp = 0x4000;
        machine.put(0x4000, {0x28, 0x00});  // for POP AF
        machine.steps(2);
        EXPECT_EQ(machine.core.regs.f() & flags_53, c.seen) << int{*c.before.begin()};
    }
}

TEST(Z80Instructions, OnlyLdARTellsThatRWasRead) {
    Z80Machine machine{0xED, 0x57, 0xED, 0x4F, 0xED, 0x5F};  // LD A,I, LD R,A, LD A,R
    machine.steps(2);
    EXPECT_FALSE(machine.core.r_was_read);
    machine.core.step();
    EXPECT_TRUE(machine.core.r_was_read);
}

}  // namespace
}  // namespace ivra
