/*
 * Provokes exceptions and interrupts on the 68000 core and checks registers, stack frames, cycle
 * counts and bus accesses. A test builds an M68000Machine, which fills the vector table and resets
 * the core, then sets registers and the interrupt level and calls step(). Because handler(vector)
 * gives each vector an address of its own, the address reached tells which vector was used. Frames
 * grow down from `stack`: 6 bytes for an ordinary exception, 14 for an address error.
 */
#include <gtest/gtest.h>

#include "machine/chips/m68000/m68000_machine.h"

namespace ivra {
namespace {

constexpr uint32_t start = M68000Machine::start, stack = M68000Machine::stack;
constexpr uint16_t nop = 0x4E71, stop = 0x4E72, rte = 0x4E73;

// TRAP, TRAPV, CHK and the divisions save the address behind the instruction, which is 4 for DIVU
// with its immediate word. Illegal and privileged opcodes save their own address, 0.
TEST(M68000Exceptions, FindTheirVectorAndReturnAddress) {
    struct Case {
        const char* name;
        std::initializer_list<uint16_t> program;
        uint16_t sr;
        unsigned vector;
        uint32_t returns_to;  // relative to `start`
        uint32_t cycles;
    };
    for (const Case& c : {
             Case{"TRAP #3", {0x4E43}, 0x2000, 35, 2, 34},
             Case{"line A", {0xA123}, 0x2000, 10, 0, 34},
             Case{"line F", {0xF123}, 0x0000, 11, 0, 34},
             Case{"ILLEGAL", {0x4AFC}, 0x2000, 4, 0, 34},
             Case{"MOVE.B A0,D0", {0x1008}, 0x2000, 4, 0, 34},
             Case{"CLR.W (4,PC)", {0x427A, 4}, 0x2000, 4, 0, 34},
             Case{"STOP of a user", {stop, 0x2000}, 0x0000, 8, 0, 34},
             Case{"MOVE (A0),SR of a user", {0x46D0}, 0x0000, 8, 0, 34},
             Case{"TRAPV", {0x4E76}, 0x2002, 7, 2, 34},
             Case{"DIVU #0,D0", {0x80FC, 0}, 0x2000, 5, 4, 42},
             Case{"DIVS D1,D0", {0x81C1}, 0x2000, 5, 2, 38},
             Case{"CHK #-1,D0", {0x41BC, 0xFFFF}, 0x2000, 6, 4, 42},
             Case{"CHK D0,D1 below 0", {0x4380}, 0x2000, 6, 2, 40},
             Case{"NOP, traced", {nop}, 0xA000, 9, 2, 38},
         }) {
        SCOPED_TRACE(c.name);
        M68000Machine machine(c.program);
        M68000Core& core = machine.core;
        if (!(c.sr & 0x2000)) core.regs.other_sp = stack;
        core.set_sr(c.sr);
        // sp() belongs to the mode that set_sr() chose. A user case gets its own stack at 0x7000,
        // yet the frame must appear below `stack`, which other_sp holds.
        core.regs.sp() = c.sr & 0x2000 ? stack : 0x7000;
        // As a word, D1 is -32768, so CHK D0,D1 finds it below 0. DIVS D1,D0 needs a zero divisor
        // instead.
        core.regs.d(1) = 0xFFFF8000;
        if (c.vector == 5) core.regs.d(1) = 0;

        EXPECT_EQ(core.step(), c.cycles);
        EXPECT_EQ(core.regs.instruction_address(), M68000Machine::handler(c.vector));
        EXPECT_EQ(core.regs.sp(), stack - 6);
        // The condition codes are left out, since CHK and the divisions may change them before SR
        // is saved.
        EXPECT_EQ(machine.word(stack - 6) & 0xFFE0, c.sr & 0xFFE0);
        EXPECT_EQ(machine.long_word(stack - 4), start + c.returns_to);
        EXPECT_EQ(core.regs.sr & 0xFF00, 0x2000);
    }
}

TEST(M68000Exceptions, InterruptsAboveTheMaskAreTaken) {
    struct Case {
        uint8_t level;
        uint16_t sr;
        std::optional<uint8_t> answer;
        unsigned vector;  // 0: not taken
        uint32_t cycles;
    };
    // Without an answer the vector is 24 plus the level, so level 4 gives 28; an answer of 0x40 is
    // the vector itself. Level 3 is not above mask 3, but level 7 gets past mask 7.
    for (const Case& c : {Case{3, 0x2300, {}, 0, 4}, Case{4, 0x2315, {}, 28, 44}, Case{4, 0x0300, {}, 28, 44},
                          Case{6, 0x2000, 0x40, 0x40, 40}, Case{7, 0x2700, {}, 31, 44}}) {
        SCOPED_TRACE(testing::Message() << "level " << int{c.level} << " SR " << c.sr);
        M68000Machine machine{nop, nop, nop};
        M68000Core& core = machine.core;
        machine.answer = c.answer;
        core.set_sr(c.sr);
        if (!core.supervisor()) core.regs.other_sp = stack;
        core.set_level(c.level);
        EXPECT_EQ(core.step(), c.cycles);
        if (c.vector == 0) continue;
        EXPECT_EQ(core.regs.instruction_address(), M68000Machine::handler(c.vector));
        EXPECT_EQ(core.regs.sr, 0x2000 | c.level << 8 | (c.sr & 0x1F));
        EXPECT_EQ(machine.word(stack - 6), c.sr);
        EXPECT_EQ(machine.long_word(stack - 4), start);
    }
}

TEST(M68000Exceptions, LevelSevenIsTakenOnceForEachRise) {
    M68000Machine machine;
    machine.put(M68000Machine::handler(31), {nop, nop, rte});
    // Reset already fetched the old words at `start`. They don't run, because the interrupt comes
    // first and RTE fetches from `start` again.
    machine.put(start, {nop, nop, nop});
    M68000Core& core = machine.core;
    core.set_level(7);
    core.step();
    core.step();
    EXPECT_EQ(core.regs.instruction_address(), M68000Machine::handler(31) + 2);
    // The same level again is no rise, so the three steps run NOP, RTE and the NOP at `start`.
    core.set_level(7);
    core.step();
    core.step();
    core.step();
    EXPECT_EQ(core.regs.instruction_address(), start + 2);
    core.set_level(0);
    core.set_level(7);
    core.step();
    EXPECT_EQ(core.regs.instruction_address(), M68000Machine::handler(31));
}

TEST(M68000Exceptions, StopWaitsForAHigherLevelAndReturnsBehindItsOperand) {
    M68000Machine machine{stop, 0x2300, nop};
    M68000Core& core = machine.core;
    core.set_level(3);
    EXPECT_EQ(core.step(), 4u);
    machine.accesses.clear();
    for (int i = 0; i < 5; ++i) EXPECT_EQ(core.step(), 4u);
    EXPECT_EQ(machine.accesses, "");
    EXPECT_EQ(core.regs.instruction_address(), start + 4);

    machine.put(M68000Machine::handler(28), {rte});
    core.set_level(4);
    core.step();
    EXPECT_EQ(machine.long_word(stack - 4), start + 4);
    // Level 4 would be above the mask 3 that RTE restores, and would interrupt again.
    core.set_level(0);
    core.step();
    EXPECT_EQ(core.regs.instruction_address(), start + 4);
    EXPECT_EQ(core.regs.sr, 0x2300);
    EXPECT_EQ(core.regs.ir, nop);
}

TEST(M68000Exceptions, AnAddressErrorUndoesWhatFollowedIt) {
    // MOVE.W (A0)+,(A1): the write is refused, but A0 keeps its new value.
    M68000Machine machine{0x3298};
    M68000Core& core = machine.core;
    core.set_sr(0x0000);
    core.regs.other_sp = stack;
    core.regs.a(0) = 0x3000;
    core.regs.a(1) = 0xFF004001;
    EXPECT_EQ(core.step(), 4u + 50u);
    EXPECT_EQ(core.regs.a(0), 0x3002u);
    EXPECT_EQ(core.regs.instruction_address(), M68000Machine::handler(3));
    EXPECT_EQ(core.regs.sp(), stack - 14);
    EXPECT_EQ(machine.word(stack - 14), 0x3280 | 1);  // the opcode's upper bits | a write of user data
    EXPECT_EQ(machine.long_word(stack - 12), 0xFF004001u);
    EXPECT_EQ(machine.word(stack - 8), 0x3298);
    // Z is set because the word read at 0x3000 was 0: the flags change before the write is tried.
    EXPECT_EQ(machine.word(stack - 6), 0x0004);
    EXPECT_EQ(machine.long_word(stack - 4), start);
    // The refused write is missing from the list. Seven word writes make up the 14-byte frame,
    // then vector 3 is read at 0xC.
    EXPECT_EQ(machine.accesses,
              "r1:3000 w5:7ffe w5:7ffa w5:7ffc w5:7ff8 w5:7ff6 w5:7ff2 w5:7ff4 r5:c r5:e r6:2030 r6:2032 ");

    // MOVEM.L (A0),D0-D1/A0, with A0 odd, changes no register.
    M68000Machine movem{0x4CD0, 0x0103};
    movem.core.regs.a(0) = 0x3001;
    movem.core.regs.d(1) = 5;
    movem.core.step();
    EXPECT_EQ(movem.core.regs.a(0), 0x3001u);
    EXPECT_EQ(movem.core.regs.d(1), 5u);
}

TEST(M68000Exceptions, ASecondAddressErrorHaltsUntilReset) {
    M68000Machine machine{0x3010};  // MOVE.W (A0),D0
    M68000Core& core = machine.core;
    core.regs.a(0) = 1;
    // Odd, so storing the frame of the first address error causes the second.
    core.regs.sp() = 0x7FFF;
    core.step();
    EXPECT_TRUE(core.regs.halted);
    machine.accesses.clear();
    core.set_level(7);
    for (int i = 0; i < 3; ++i) EXPECT_EQ(core.step(), 4u);
    EXPECT_EQ(machine.accesses, "");

    core.reset();
    EXPECT_EQ(core.regs.instruction_address(), start);
    EXPECT_EQ(core.regs.sp(), stack);
    // A0 is still 1 after the reset, so the MOVE fails again, but with an even stack it ends in
    // one ordinary exception.
    EXPECT_EQ(core.step(), 50u);

    // Reset loads its start address from the long word at 4, and an odd one halts the core at
    // once.
    machine.put(4, {0, 0x1001});
    core.reset();
    EXPECT_TRUE(core.regs.halted);
}

}  // namespace
}  // namespace ivra
