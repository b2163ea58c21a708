// Branches, repetition and interrupts, with the time they take.
#include <gtest/gtest.h>

#include "machine/chips/tms32031/tms32031_machine.h"

namespace ivra {
namespace {

using namespace tms32031;

// Programs begin at start, which is 0x400000. The stack pointer begins at stack and is raised
// before a push, so the first word pushed goes to stack + 1.
constexpr uint32_t start = Tms32031Machine::program_address, stack = Tms32031Machine::stack;
constexpr uint32_t nop = 0x0C800000, count_r0 = 0x02600001, count_r1 = 0x02610001;  // addi 1,r0; addi 1,r1
constexpr uint32_t reti = 0x78000000;

TEST(Tms32031Branches, GoWhereTheySayInFourCycles) {
    struct Case {
        uint32_t word;
        uint64_t cycles;
        uint32_t pc, pushed;
    };
    // Displacements count from the next instruction: 0xFFFE is -2, so bu goes to start + 1 - 2.
    for (const Case& c : {
             Case{0x60400010, 4, start + 0x10, 0},                        // br 0x400010
             {0x62400010, 4, start + 0x10, start + 1},                    // call 0x400010
             {0x6A00FFFE, 4, start - 1, 0},                               // bu
             {0x6A050003, 4, start + 4, 0},                               // beq
             {0x6A060003, 1, start + 1, 0},                               // bne
             {0x68000001, 4, 0x123456, 0},                                // bu r1
             {0x70000001, 4, 0x123456, start + 1},                        // callu r1
             {0x72050003, 4, start + 4, start + 1},                       // calleq
             {0x72060003, 1, start + 1, 0},                               // callne
             {0x78800000, 4, 0x654321, 0},                                // retsu
             {0x78860000, 1, start + 1, 0},                               // retsne
             {0x74000023, 5, Tms32031Machine::handler(0x23), start + 1},  // trapu 3
             {0x6C000001, 4, 0x123456, 0},                                // dbu ar0,r1
             {0x6C400001, 1, start + 1, 0},                               // dbu ar1,r1
             {0x6A0B0003, 1, start + 1, 0},                               // undefined condition
             {0x66000000, 1, start + 1, 0},                               // undefined instruction
         }) {
        Tms32031Machine machine{c.word};
        // Only the low 24 bits of a register or a stack word reach the PC, hence 0x123456 here and
        // 0x654321 for the returns.
        machine.r(1) = 0xFF123456;
        // In 24 bits, ar0 goes from 1 to 0 and dbu jumps, while ar1 goes from 0 to -1 and falls
        // through. The 0x55 above must not count.
        machine.r(reg_ar0) = 0x55000001;
        machine.r(reg_ar0 + 1) = 0x55000000;
        machine.r(reg_st) = flag_z;
        machine.core.write(stack, 0xFF654321);
        // run() finishes what it has begun and returns the cycles used, so run(1) executes one
        // instruction here.
        EXPECT_EQ(machine.run(1), c.cycles) << std::hex << c.word;
        EXPECT_EQ(machine.core.regs.pc, c.pc) << std::hex << c.word;
        // A call or trap leaves one word more on the stack and a return one fewer. The return that
        // is taken is recognized by its target.
        EXPECT_EQ(machine.r(reg_sp), stack + (c.pushed           ? 1
                                              : c.pc == 0x654321 ? -1
                                                                 : 0))
            << std::hex << c.word;
        EXPECT_EQ(machine.core.read(stack + 1), c.pushed) << std::hex << c.word;
    }
}

TEST(Tms32031Branches, DecrementIn24Bits) {
    Tms32031Machine machine{count_r0,     // loop: addi 1,r0
                            0x6E00FFFE};  //       dbu ar0,loop
    machine.r(reg_ar0) = 0x55000003;
    // dbu jumps when ar0 reaches 2, 1 and 0 and falls through at -1, which makes four additions.
    // The top byte 0x55 stays as it is.
    EXPECT_EQ(machine.run(17), 4u + 3 * 4 + 1);
    EXPECT_EQ(machine.r(0), 4u);
    EXPECT_EQ(machine.r(reg_ar0), 0x55FFFFFFu);
    EXPECT_EQ(machine.core.regs.pc, start + 2);
}

TEST(Tms32031Branches, ADelayedOneRunsThreeInstructionsFirst) {
    Tms32031Machine machine{0x68200001,  // bud r1
                            0x08610005,  // ldi 5,r1
                            count_r0, count_r0, count_r0};
    // bud reads its target before the first slot changes r1 to 5.
    machine.r(1) = start + 0x80;
    EXPECT_EQ(machine.run(1), 4u);
    EXPECT_EQ(machine.core.regs.pc, start + 0x80);
    EXPECT_EQ(machine.r(1), 5u);
    // The slots are the ldi and two additions; the third addition is jumped over.
    EXPECT_EQ(machine.r(0), 2u);

    // A delayed displacement counts from start + 3, so -3 leads back to the loop.
    Tms32031Machine loop{0x6E26FFFD,  // loop: dbned ar0,loop
                         count_r0, nop, nop};
    loop.r(reg_ar0) = 3;
    // Three rounds use 12 cycles, and the 13th begins a fourth, which is completed. Its branch
    // falls through, but the slots run all the same.
    EXPECT_EQ(loop.run(13), 16u);
    EXPECT_EQ(loop.r(0), 4u);
    EXPECT_EQ(loop.core.regs.pc, start + 4);
}

// The second branch lies in a slot of the first and leads back to it. run() must still return once
// the cycles are used up.
TEST(Tms32031Branches, ADelayedOneInASlotEnds) {
    Tms32031Machine machine{0x61400000, 0x61400000};  // brd 0x400000, twice
    EXPECT_GE(machine.run(1000), 1000u);
}

// --- Repetition

TEST(Tms32031Repetition, ABlock) {
    Tms32031Machine machine{0x64400002,  // rptb 0x400002
                            count_r0, count_r1, nop};
    // rc is the number of rounds after the first, so 2 gives three rounds of two instructions. It
    // ends at -1.
    machine.r(reg_rc) = 2;
    EXPECT_EQ(machine.run(11), 4u + 3 * 2 + 1);
    EXPECT_EQ(machine.r(0), 3u);
    EXPECT_EQ(machine.r(1), 3u);
    EXPECT_EQ(machine.core.regs.pc, start + 4);
    EXPECT_EQ(machine.r(reg_rc), 0xFFFFFFFFu);
    EXPECT_EQ(machine.r(reg_st) & status_repeat, 0u);
}

// The program runs the block a thousand times, with two billion rounds each time.
TEST(Tms32031Repetition, AnEmptyBlockTakesNoTime) {
    // The block would begin at 0x400002 but ends at 0x400001. Each pass takes 1 + 4 + 4 = 9 cycles
    // whatever rc says, so 9000 cycles are 1000 passes.
    Tms32031Machine machine{0x081B0001,   // ldi r1,rc
                            0x64400001,   // rptb 0x400001
                            0x6A00FFFD};  // bu 0x400000
    machine.r(1) = 0x7FFFFFFF;
    EXPECT_EQ(machine.run(9000), 9000u);
    EXPECT_EQ(machine.core.regs.pc, start);
    EXPECT_EQ(machine.r(reg_rc), 0xFFFFFFFFu);
}

// --- Interrupts

TEST(Tms32031Interrupts, ALineAsksUntilItIsReleased) {
    Tms32031Machine machine{0x10752000,  // or 0x2000,st
                            nop, nop, nop};
    machine.put(Tms32031Machine::handler(1), {count_r0, reti});
    machine.r(reg_ie) = 1;
    machine.core.set_line(0, true);
    EXPECT_EQ(machine.run(1), 5u);  // taken at once
    EXPECT_EQ(machine.core.regs.pc, Tms32031Machine::handler(1));
    EXPECT_EQ(machine.core.read(stack + 1), start + 1);
    EXPECT_EQ(machine.r(reg_st) & status_interrupts, 0u);
    EXPECT_EQ(machine.run(2), 1u + 4 + 4);  // taken again when the handler returns
    EXPECT_EQ(machine.r(0), 1u);
    EXPECT_EQ(machine.core.regs.pc, Tms32031Machine::handler(1));
    machine.core.set_line(0, false);
    // This comes after the release, since a line that is still held would ask again.
    machine.r(reg_if) = 0;
    EXPECT_EQ(machine.run(3), 1u + 4);
    EXPECT_EQ(machine.core.regs.pc, start + 1);
}

TEST(Tms32031Interrupts, TheLowestGoesFirst) {
    // 0xE06 has bits 1, 2, 9, 10 and 11 set. ie leaves out bits 0 and 1, so bit 2 wins. It leads
    // to handler(3) and is the only one cleared, which leaves 0xE02.
    Tms32031Machine machine{0x08770E06};  // ldi 0xe06,if
    machine.r(reg_ie) = 0xFFFFFFFC;
    machine.r(reg_st) = status_interrupts;
    machine.run(1);
    EXPECT_EQ(machine.core.regs.pc, Tms32031Machine::handler(3));
    EXPECT_EQ(machine.r(reg_if), 0xE02u);
}

TEST(Tms32031Interrupts, WaitForTheEndOfRpts) {
    Tms32031Machine machine{0x13FB0009,  // rpts 9
                            count_r0, count_r1};
    machine.r(reg_ie) = 1;
    machine.r(reg_st) = status_interrupts;
    // rpts takes 4 cycles, and then 3 of the 10 rounds run.
    machine.run(4 + 3);
    // A pulse is enough, because the request stays in if after the line is released.
    machine.core.set_line(0, true);
    machine.core.set_line(0, false);
    EXPECT_EQ(machine.run(6), 6u);
    EXPECT_EQ(machine.r(0), 9u);
    // The tenth round still runs, and the interrupt is taken before count_r1.
    EXPECT_EQ(machine.run(2), 1u + 4);
    EXPECT_EQ(machine.r(0), 10u);
    EXPECT_EQ(machine.r(1), 0u);
    EXPECT_EQ(machine.core.regs.pc, Tms32031Machine::handler(1));
    EXPECT_EQ(machine.core.read(stack + 1), start + 2);
}

TEST(Tms32031Interrupts, ComeBetweenTheRoundsOfABlock) {
    Tms32031Machine machine{0x64400002,  // rptb 0x400002
                            count_r0, count_r1, nop};
    machine.put(Tms32031Machine::handler(1), {reti});
    machine.r(reg_ie) = 1;
    machine.r(reg_st) = status_interrupts;
    machine.r(reg_rc) = 4;
    // This is rptb and the first of five rounds.
    machine.run(4 + 2);
    machine.core.set_line(0, true);
    machine.core.set_line(0, false);
    EXPECT_EQ(machine.run(1), 4u);
    // The address after the block is saved, although four rounds are left. The jump back to the
    // beginning of the block happens only after the handler has returned.
    EXPECT_EQ(machine.core.read(stack + 1), start + 3);
    EXPECT_EQ(machine.run(4 + 8 + 1), 13u);
    EXPECT_EQ(machine.r(0), 5u);
    EXPECT_EQ(machine.r(1), 5u);
    EXPECT_EQ(machine.core.regs.pc, start + 4);
}

TEST(Tms32031Interrupts, WaitForTheSlotsOfABranch) {
    Tms32031Machine machine{0x61400010,  // brd 0x400010
                            0x08770001,  // ldi 1,if
                            count_r0, count_r0};
    machine.r(reg_ie) = 1;
    machine.r(reg_st) = status_interrupts;
    // The first slot makes the request, but the branch and its slots take their 4 cycles before
    // the interrupt takes 4 more. The saved address is therefore the target of the branch.
    EXPECT_EQ(machine.run(1), 4u + 4);
    EXPECT_EQ(machine.r(0), 2u);
    EXPECT_EQ(machine.core.regs.pc, Tms32031Machine::handler(1));
    EXPECT_EQ(machine.core.read(stack + 1), start + 0x10);
}

TEST(Tms32031Interrupts, IdleEndsWithOne) {
    Tms32031Machine machine{0x06000000, count_r0};  // idle
    // st isn't set here, since idle turns interrupts on by itself.
    machine.r(reg_ie) = 1;
    EXPECT_EQ(machine.run(100), 100u);
    machine.core.set_line(1, true);  // not enabled
    EXPECT_EQ(machine.run(100), 100u);
    EXPECT_EQ(machine.r(0), 0u);
    machine.core.set_line(0, true);
    EXPECT_EQ(machine.run(4), 4u);
    EXPECT_EQ(machine.core.regs.pc, Tms32031Machine::handler(1));
    EXPECT_EQ(machine.core.read(stack + 1), start + 1);
}

// --- The board

TEST(Tms32031Board, HoldsAndRestartsIt) {
    Tms32031Machine machine{0x10800001,  // lopower
                            nop, nop};
    // lopower takes 1 cycle, and the nop after it takes 16.
    EXPECT_EQ(machine.run(2), 17u);
    machine.r(reg_ie) = machine.r(reg_iof) = machine.r(reg_if) = machine.r(reg_st) = 0xFF;
    machine.r(0) = 5;
    machine.core.set_halted(true);
    // The line is held through the restart, so its flag is set afterwards while the others in if
    // are cleared.
    machine.core.set_line(0, true);
    EXPECT_EQ(machine.run(50), 50u);
    EXPECT_EQ(machine.core.regs.pc, start + 2);
    machine.put(start, {nop});
    machine.core.set_halted(false);
    EXPECT_EQ(machine.core.regs.pc, start);
    EXPECT_EQ(machine.r(reg_ie) | machine.r(reg_iof) | machine.r(reg_st), 0u);
    EXPECT_EQ(machine.r(reg_if), 1u);
    EXPECT_EQ(machine.r(0), 5u);
    EXPECT_EQ(machine.core.read(0x808064), 0x10F8u);
    // The nop takes 1 cycle instead of 16, so the restart has also ended the low power mode.
    EXPECT_EQ(machine.run(1), 1u);
    machine.core.set_halted(false);  // no effect, since the chip is already running
    EXPECT_EQ(machine.core.regs.pc, start + 1);
}

}  // namespace
}  // namespace ivra
