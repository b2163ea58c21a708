// How long instructions take, and how the processor uses its bus.
#include <gtest/gtest.h>

#include "machine/chips/m68020/m68020_machine.h"

namespace ivra {
namespace {

// The sums show where the time goes: 2 cycles for the instruction, 3 for an access to data, and a
// surcharge for slow operations. A longword costs one access, so movem.l with two registers takes
// 2 + 3 + 3, while movep.l moves four single bytes and takes 2 + 4 * 3.
TEST(M68020Run, CountsCycles) {
    struct Case {
        const char* text;
        Words program;
        uint64_t cycles;
    };
    for (const Case& c : {
             Case{"nop", {0x4E71}, 2},
             Case{"move.l (a0),(a1)", {0x2290}, 2 + 3 + 3},
             Case{"move.l ([a0]),d0", {0x2030, 0x0151}, 2 + 2 + 3 + 3},
             Case{"movem.l (a0),d0-d1", {0x4CD0, 0x0003}, 2 + 3 + 3},
             Case{"movep.l (0,a0),d0", {0x0148, 0x0000}, 2 + 4 * 3},
             Case{"bsr.w", {0x6100, 0x0002}, 2 + 3},
             Case{"mulu.w d1,d0", {0xC0C1}, 2 + 25},
             Case{"muls.l d1,d0", {0x4C01, 0x0800}, 2 + 41},
             Case{"divu.w d1,d0", {0x80C1}, 2 + 42},
             Case{"divs.w d1,d0", {0x81C1}, 2 + 54},
             Case{"divu.l d1,d0", {0x4C41, 0x0000}, 2 + 76},
             Case{"divu.w d2,d0, which is 0", {0x80C2}, 2 + 20 + 5 * 3},
             Case{"lsl.l #8,d0", {0xE188}, 2 + 2},
             Case{"lsl.l d1,d0, by 9", {0xE3A8}, 2 + 4},
             Case{"bftst d0{0:1}", {0xE8C0, 0x0001}, 2 + 8},
             Case{"bfset (a0){6:4}", {0xEED0, 0x0184}, 2 + 8 + 5 * 3 + 2 * 3},
             Case{"cmp2.w (a0),d0", {0x02D0, 0x0000}, 2 + 8 + 3 + 3},
             Case{"trap #0", {0x4E40}, 2 + 20 + 4 * 3},
             Case{"reset", {0x4E70}, 2 + 512},
         }) {
        M68020Machine machine(c.program);
        // D1 is the multiplier, the divisor and the shift count of the cases that use it. D2 stays
        // 0, which makes the last divu.w trap. A zero divide stores a longer stack frame than trap
        // #0, hence 5 accesses instead of 4.
        machine.core.regs.d(1) = 9;
        machine.core.regs.a(0) = machine.core.regs.a(1) = M68020Machine::operands;
        EXPECT_EQ(machine.steps(), c.cycles) << c.text;
    }
}

TEST(M68020Run, SplitsWhatIsNotAligned) {
    struct Case {
        uint32_t address;
        const char* accesses;
    };
    // All three addresses select the bytes at `operands`, because the machine looks only at the
    // low 16 bits. The list would show eight digits for 0xFF402000 if the core passed them on, so
    // the first case also checks that the top byte is dropped before the bus sees the address.
    for (const Case& c : {Case{0xFF402000, "r4 402000 01020304\nw4 402000 01020304\n"},
                          Case{0x402002, "r2 402002 0304\nr2 402004 0506\nw2 402002 0304\nw2 402004 0506\n"},
                          Case{0x402001,
                               "r1 402001 02\nr1 402002 03\nr1 402003 04\nr1 402004 05\n"
                               "w1 402001 02\nw1 402002 03\nw1 402003 04\nw1 402004 05\n"}}) {
        M68020Machine machine({0x2010, 0x2080});  // move.l (a0),d0; move.l d0,(a0)
        machine.put(M68020Machine::operands, {0x0102, 0x0304, 0x0506});
        machine.core.regs.a(0) = c.address;
        machine.lists_accesses = true;
        // Each move takes 2 + 3 cycles in all three cases. Splitting an access into two or four
        // parts adds no time.
        EXPECT_EQ(machine.steps(2), 10u);
        std::string data = machine.accesses;
        // Fetches are taken out so that only the order of the data accesses matters. Each must
        // occur exactly once: erase() throws if find() returns npos, and a second copy would
        // remain and spoil the comparison.
        for (const char* fetch : {"r2 001000 2010\n", "r2 001002 2080\n"})
            data.erase(data.find(fetch), std::string_view(fetch).size());
        EXPECT_EQ(data, c.accesses);
    }
}

TEST(M68020Run, ProgramsMayLieAtOddAddresses) {
    M68020Machine machine;
    machine.core.regs.pc = M68020Machine::operands + 1;
    // The bytes from 0x2000 on are 00 70 05 00, so the word at the odd address 0x2001 is 0x7005.
    machine.put(M68020Machine::operands, {0x0070, 0x0500});  // moveq #5,d0
    EXPECT_EQ(machine.steps(), 2u);
    EXPECT_EQ(machine.core.regs.d(0), 5u);
}

TEST(M68020Run, TheBoardEndsARunAfterTheInstruction) {
    // This board ends the run from inside a bus access, while the move is still in progress.
    struct Board : M68020Machine {
        using M68020Machine::M68020Machine;
        void write16(uint32_t address, uint16_t value) override {
            M68020Machine::write16(address, value);
            core.end_run();
        }
    } machine({0x30FC, 0x1234, 0x7005});  // move.w #0x1234,(a0)+; moveq #5,d0
    machine.core.regs.a(0) = M68020Machine::operands;
    const uint64_t start = machine.core.cycles;
    machine.core.run_until(start + 1000);
    // The move is completed: it takes its 2 + 3 cycles and increments A0. The run had 1000 cycles
    // to go, but D0 stays 0 because moveq no longer starts.
    EXPECT_EQ(machine.core.cycles, start + 5);
    EXPECT_EQ(machine.core.regs.a(0), M68020Machine::operands + 2);
    EXPECT_EQ(machine.core.regs.d(0), 0u);
}

TEST(M68020Run, StopWaitsForAnInterrupt) {
    M68020Machine machine({0x4E72, 0x2300});  // stop #0x2300
    // The stop instruction loads the status register with interrupt mask 3. Level 3 isn't above
    // the mask and doesn't wake the processor, but level 4 does.
    machine.core.set_level(3);
    machine.core.run_until(1000);
    // run_until() takes an absolute cycle count, and a stopped processor lets the time pass up to
    // exactly that count.
    EXPECT_EQ(machine.core.cycles, 1000u);
    EXPECT_EQ(machine.core.regs.pc, M68020Machine::program_start + 4);
    machine.core.set_level(4);
    machine.steps();
    EXPECT_FALSE(machine.core.regs.stopped);
    // Level 4 has autovector 28. The 2 is the handler's nop, which belongs to the same step.
    EXPECT_EQ(machine.core.regs.pc, M68020Machine::handler(24 + 4) + 2);
}

TEST(M68020Run, SkipsALoopThatWaits) {
    struct Case {
        const char* text;
        Words program;
        bool waits;
        unsigned visits;  // expected calls of idle(). 0 means that no round is skipped.
    };
    for (const Case& c :
         {Case{"equal rounds", {0x4A78, 0x2000, 0x60FA}, true, 3},  // tst.w 0x2000; bra
          Case{"the board says no", {0x4A78, 0x2000, 0x60FA}, false, 0},
          // addq.w #1,d1; btst #0,d1; beq loop; tst.w 0x2000; bra loop
          Case{"unequal rounds", {0x5241, 0x0801, 0x0000, 0x67F8, 0x4A78, 0x2000, 0x60F2}, true, 0}}) {
        // Both machines run the same program, but only one is told where the loop starts. Skipping
        // must change neither registers nor cycles, only the number of visits.
        M68020Machine skipping(c.program), plain(c.program);
        skipping.core.idle_address = M68020Machine::program_start;
        skipping.waits = c.waits;
        skipping.core.run_until(1000);
        plain.core.run_until(1000);
        EXPECT_EQ(skipping.core.regs, plain.core.regs) << c.text;
        EXPECT_EQ(skipping.core.cycles, plain.core.cycles) << c.text;
        if (c.visits != 0) {
            EXPECT_EQ(skipping.idle_visits, c.visits) << c.text;
        } else {
            // Without skipping, idle() is called in every round. The slower of these loops takes 9
            // to 10 cycles a round on average, which gives more than 90 visits in 1000 cycles.
            EXPECT_GT(skipping.idle_visits, 90u) << c.text;
        }
    }
}

}  // namespace
}  // namespace ivra
