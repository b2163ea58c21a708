/*
 * Checks cycle counts, the order of bus accesses and the control of run() on the 68000 core. The
 * first two tests execute one instruction with step(); the others call run(), which takes a budget
 * of cycles, finishes the instruction that reaches it and returns the cycles used. A write
 * callback can end a run early through end_run_at(). With idle_address set and the bus reporting
 * idle(), run() may skip equal rounds of a waiting loop, but has to stop exactly where it would
 * have stopped otherwise.
 */
#include <gtest/gtest.h>

#include <algorithm>

#include "machine/chips/m68000/m68000_machine.h"
#include "machine/chips/m68k/arithmetic.h"

namespace ivra {
namespace {

constexpr uint32_t start = M68000Machine::start;

// Tests the shortest and longest times, which hardly ever occur with the random numbers of the step tests.
TEST(M68000Run, TimesOfTheExtremes) {
    struct Case {
        const char* name;
        uint16_t opcode;
        uint32_t d0, d1;
        uint32_t result;
        uint8_t flags;
        uint32_t cycles;
    };
    using namespace m68k;
    for (const Case& c : {
             // MULU costs 38 cycles plus 2 for each one bit of the multiplier, so 16 bits give 70.
             // LSR.L costs 8 plus 2 for each place: 8 + 2 * 63 = 134. A division that overflows
             // leaves D0 as it was.
             Case{"MULU by 0xFFFF", 0xC0C1, 2, 0xFFFF, 0x1FFFE, 0, 70},
             Case{"MULU by 0", 0xC0C1, 2, 0, 0, flag_z, 38},
             Case{"MULS by -1", 0xC1C1, 2, 0xFFFF, 0xFFFFFFFE, flag_n, 40},
             Case{"DIVU, too large", 0x80C1, 0x10000, 1, 0x10000, flag_v, 10},
             Case{"DIVU, all steps find 0", 0x80C1, 0, 1, 0, flag_z, 136},
             Case{"DIVS, too large", 0x81C1, 0x10000, 1, 0x10000, flag_v, 16},
             Case{"DIVS, too negative", 0x81C1, 0x80000000, 0xFFFF, 0x80000000, flag_v, 18},
             Case{"DIVS to -32768", 0x81C1, 0xFFFF8000, 1, 0x00008000, flag_n, 154},
             Case{"ABCD 99 + 1", 0xC101, 0x99, 1, 0, flag_x | flag_c, 6},
             Case{"DBF, all counted", 0x51C8, 0, 0, 0xFFFF, 0, 14},
             Case{"ROXL.L by 0 shows X", 0xE3B0, 1, 0, 1, 0, 8},
             Case{"LSR.L by 63", 0xE2A8, 0x80000000, 63, 0, flag_z, 134},
         }) {
        SCOPED_TRACE(c.name);
        // DBF takes the second word as its displacement; the other opcodes are one word long.
        M68000Machine machine{c.opcode, 0x0000};
        M68000Core& core = machine.core;
        core.regs.d(0) = c.d0;
        core.regs.d(1) = c.d1;
        EXPECT_EQ(core.step(), c.cycles);
        EXPECT_EQ(core.regs.d(0), c.result);
        EXPECT_EQ(core.ccr(), c.flags);
    }
}

TEST(M68000Run, AccessesComeInTheOrderOfTheChip) {
    struct Case {
        const char* name;
        std::initializer_list<uint16_t> program;
        const char* accesses;
    };
    for (const Case& c : {
             // The words at 0x1000 and 0x1002 are usually missing because reset fetched them. JSR
             // reads its target before it pushes the return address, and MOVEM.W reads one word
             // more than it loads.
             Case{"MOVE.L D0,-(A0)", {0x2100}, "r6:1004 w5:2ffe w5:2ffc "},
             Case{"MOVEM.L l,-(A0)", {0x48E0, 0x8080}, "r6:1004 w5:2ffe w5:2ffc w5:2ffa w5:2ff8 r6:1006 "},
             Case{"MOVEM.W (A0),D0", {0x4C90, 0x0001}, "r6:1004 r5:3000 r5:3002 r6:1006 "},
             Case{"MOVE.W (6,PC),D0", {0x303A, 0x0006}, "r6:1004 r6:1008 r6:1006 "},
             Case{"TAS (A0)", {0x4AD0}, "b5:3000 w5:3000 r6:1004 "},
             Case{"MOVE SR,(A0)", {0x40D0}, "r5:3000 r6:1004 w5:3000 "},
             Case{"MOVE D0,CCR", {0x44C0}, "r6:1002 r6:1004 "},
             Case{"JSR (A0)", {0x4E90}, "r6:3000 w5:7ffc w5:7ffe r6:3002 "},
             Case{"RTE", {0x4E73}, "r5:8002 r5:8000 r5:8004 r6:1800 r6:1802 "},
         }) {
        M68000Machine machine(c.program);
        machine.core.regs.a(0) = 0x3000;
        machine.put(M68000Machine::stack, {0x2000, 0, 0x1800});
        machine.core.step();
        EXPECT_EQ(machine.accesses, c.accesses) << c.name;
    }
}

TEST(M68000Run, EndsWithTheInstructionThatReachesTheEnd) {
    M68000Machine machine{0x3080, 0x60FC};  // again: MOVE.W D0,(A0); BRA again
    M68000Core& core = machine.core;
    core.regs.a(0) = 0x3000;
    // Five rounds of 18 cycles and a MOVE make 98, which is below 100, so BRA still runs.
    EXPECT_EQ(core.run(100), 108u);  // MOVE takes 8 cycles, BRA 10
    EXPECT_EQ(core.run(1), 8u);
    machine.on_write = [&](uint32_t) {
        core.end_run_at(core.cycles);
        // A later end must not replace the earlier one: the run consists of BRA and the MOVE that
        // writes.
        core.end_run_at(core.cycles + 500);
    };
    EXPECT_EQ(core.run(1000), 18u);
}

TEST(M68000Run, SkipsALoopThatWaits) {
    // again: TST.B (A0); BEQ again. Each round takes 18 cycles.
    M68000Machine machine{0x4A10, 0x67FC, 0x4E71};
    M68000Core& core = machine.core;
    core.regs.a(0) = 0x3000;
    core.idle_address = start;

    const auto rounds_of = [&](uint64_t budget) {
        machine.accesses.clear();
        core.run(budget);
        return std::count(machine.accesses.begin(), machine.accesses.end(), 'b');
    };
    EXPECT_EQ(rounds_of(1'800'000), 100'000);
    machine.waits = true;
    const uint64_t before = core.cycles;
    // Three rounds are really executed. The others are skipped, yet the cycle count advances by
    // the whole budget.
    EXPECT_EQ(rounds_of(1'800'000), 3);
    EXPECT_EQ(core.cycles - before, 1'800'000u);
    EXPECT_EQ(core.regs.instruction_address(), start);

    // The run ends where it would have ended without skipping.
    for (const uint64_t budget : {1u, 36u, 37u, 54u, 55u, 1009u, 1010u}) {
        M68000Machine plain{0x4A10, 0x67FC, 0x4E71};
        plain.core.regs.a(0) = 0x3000;
        EXPECT_EQ(core.run(budget), plain.core.run(budget)) << budget;
        EXPECT_EQ(core.regs.instruction_address(), plain.core.regs.instruction_address()) << budget;
        // Brings the core back to `start` for the next budget, whether the run stopped before TST
        // or before BEQ.
        core.run(1);
        if (core.regs.instruction_address() != start) core.run(1);
    }
}

TEST(M68000Run, SkipsNothingWhenTheRoundsDiffer) {
    // again: ADDQ.W #1,D0; BTST #0,D0; BEQ again; NOP; BRA again
    M68000Machine machine{0x5240, 0x0800, 0x0000, 0x67F8, 0x4E71, 0x60F4};
    machine.core.idle_address = start;
    machine.waits = true;
    // D0 changes in each round, so nothing may be skipped. An even D0 takes 24 cycles and an odd
    // one 36, so 100 pairs count to 200.
    machine.core.run(100 * (24 + 36));
    EXPECT_EQ(machine.core.regs.d(0), 200u);
}

}  // namespace
}  // namespace ivra
