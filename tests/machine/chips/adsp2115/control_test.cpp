/*
 * Checks how the ADSP-2115 core finds its next instruction: by conditions, jumps, loops and the
 * stacks behind them, and how single words switch modes and pins. Some tests give one word at a
 * time to execute(), after which the program counter is 0x0301 unless the word led elsewhere.
 * Others put a program at address 0 and let run() spend cycles on it; an idle at its end makes
 * spare cycles harmless. In sstat, the low bit of each pair says that a stack is empty and the
 * high bit that it has overflowed, so 0x55 means four empty stacks.
 */
#include <gtest/gtest.h>

#include "machine/chips/adsp2115/adsp2115_machine.h"

namespace ivra {
namespace {

using namespace adsp2115;

TEST(Adsp2115Conditions, AskTheFlags) {
    for (unsigned flags = 0; flags < 0x80; ++flags) {
        const bool az = flags & flag_az, an = flags & flag_an, av = flags & flag_av;
        // The index is the condition code in the low four bits of the word, and each odd code is
        // the opposite of the even one before it. After an overflow the sign bit is wrong, so an
        // != av tells the true sign: 0x7FFF + 1 sets both an and av, and ge still holds.
        const bool holds[] = {az,
                              !az,
                              !(az || an != av),
                              az || an != av,
                              an != av,
                              an == av,
                              av,
                              !av,
                              (flags & flag_ac) != 0,
                              !(flags & flag_ac),
                              (flags & flag_as) != 0,
                              !(flags & flag_as),
                              (flags & flag_mv) != 0,
                              !(flags & flag_mv)};
        // Codes 14 and 15 are left out because no flag decides them: 14 asks the loop counter and
        // 15 always holds.
        for (unsigned condition = 0; condition < 14; ++condition) {
            Adsp2115Machine machine;
            machine.astat() = static_cast<uint8_t>(flags);
            machine.execute(0x181230 | condition);  // jump 0x0123
            EXPECT_EQ(machine.core.regs.pc, holds[condition] ? 0x123 : 0x301) << flags << " " << condition;
        }
    }
}

// --- Jumps

TEST(Adsp2115Jumps, GoWhereTheyShouldAndComeBack) {
    struct Case {
        uint32_t word;
        uint16_t pc;
        unsigned pushed;
    };
    // The flag_in words split their address: bits 4 to 15 hold its low twelve bits, and bits 2 and
    // 3 the high two. That is how 0x031239 reaches 0x2123.
    for (const Case& c : {Case{0x1BFFFF, 0x3FFF, 0},
                          {0x1FABCF, 0x3ABC, 1},
                          {0x0B00CF, 0x0777, 0},     // jump (i7)
                          {0x0B00DF, 0x0777, 1},     // call (i7)
                          {0x031230, 0x0123, 0},     // if not flag_in jump
                          {0x031239, 0x2123, 1},     // if not flag_in call
                          {0x031232, 0x0301, 0}}) {  // if flag_in jump
        Adsp2115Machine machine;
        machine.core.write_register(2, 3, 0x0777);
        machine.execute(c.word);
        EXPECT_EQ(machine.core.regs.pc, c.pc) << std::hex << c.word;
        ASSERT_EQ(machine.core.regs.pc_stack.depth, c.pushed);
        if (c.pushed == 0) continue;
        machine.execute(0x0A000F);  // rts
        EXPECT_EQ(machine.core.regs.pc, 0x0301);
    }
}

// --- Loops

TEST(Adsp2115Loops, RunAsOftenAsTheyCount) {
    for (const unsigned count : {1u, 3u, 1000u}) {
        Adsp2115Machine machine{
            0x3C0005 | count << 4,  //       cntr = count
            0x14003E,               //       do last until ce
            0x22200F,               //       ar = ay0 + 1
            0x28004A,               // last: ay0 = ar
            0x028000,               //       idle
        };
        // Two cycles set up the loop, each turn takes two, and one is left for idle: 9 cycles for
        // three turns. Any cycle spent on jumping back would keep the core from reaching idle.
        machine.core.run(2 + 2 * count + 1);
        EXPECT_EQ(machine.r(reg_ay0), count);
        EXPECT_TRUE(machine.core.regs.idle);
        EXPECT_EQ(machine.core.regs.sstat(), 0x55);
    }
}

// When an inner loop ends, the last address, condition and count of the loop around it must come
// back. The loops end at addresses 6, 8 and 9, and the innermost is a single instruction.
TEST(Adsp2115Loops, GoOnAfterAnInnerOneHasEnded) {
    Adsp2115Machine machine{
        0x3C0035,  //         cntr = 3
        0x14009E,  //         do outer until ce
        0x3C0045,  //         cntr = 4
        0x14008E,  //         do middle until ce
        0x3C0055,  //         cntr = 5
        0x14006E,  //         do inner until ce
        0x26300F,  // inner:  af = af + 1
        0x000000,  //         nop
        0x000000,  // middle: nop
        0x000000,  // outer:  nop
        0x028000,  //         idle
    };
    machine.core.run(1000);
    EXPECT_EQ(machine.core.regs.bank.af, 3 * 4 * 5);
    EXPECT_EQ(machine.core.regs.pc, 11);
    EXPECT_EQ(machine.core.regs.sstat(), 0x55);
}

// The call is the whole loop, so rts has to lead back to the call itself twice, and to the idle
// after the third turn.
TEST(Adsp2115Loops, MayEndWithACall) {
    Adsp2115Machine machine{
        0x3C0035,  //       cntr = 3
        0x14002E,  //       do last until ce
        0x1C004F,  // last: call count
        0x028000,  //       idle
        0x26300F,  // count: af = af + 1
        0x0A000F,  //       rts
    };
    machine.core.run(100);
    EXPECT_EQ(machine.core.regs.bank.af, 3);
    EXPECT_EQ(machine.core.regs.pc, 4);
}

// The condition field of a do names the case in which the loop goes on: code 1 is ne in a jump,
// but until eq here. On the seventh turn ar becomes 7, the comparison sets az, and the loop ends
// after ay0 has taken the 7.
TEST(Adsp2115Loops, EndByTheFlagsThatTheirLastInstructionFinds) {
    Adsp2115Machine machine{
        0x140031,  //       do last until eq
        0x22200F,  //       ar = ay0 + 1
        0x26EA0F,  //       af = ar - ay1
        0x28004A,  // last: ay0 = ar
        0x028000,  //       idle
    };
    machine.r(reg_ay1) = 7;
    machine.core.run(100);
    EXPECT_EQ(machine.r(reg_ay0), 7);
}

TEST(Adsp2115Loops, CanBeLeftByHand) {
    Adsp2115Machine machine;
    machine.execute(0x140FFE);  // do 0x00ff until ce
    machine.execute(0x14100F);  // do 0x0100 until forever
    machine.execute(0x040018);  // pop pc, pop loop
    // The outer loop's values come back from the stack; 14 is the code that is written as until
    // ce.
    EXPECT_EQ(machine.core.regs.loop_end, 0x00FF);
    EXPECT_EQ(machine.core.regs.loop_condition, 14);
    machine.execute(0x040018);
    EXPECT_EQ(machine.core.regs.loop_end, Adsp2115::no_address);
}

// --- Stacks

TEST(Adsp2115Stacks, TellWhenTheyOverflowAndGiveTheirFirstEntryWhenEmpty) {
    Adsp2115Machine machine;
    const auto sstat = [&] { return machine.core.read_register(3, reg_sstat); };
    for (unsigned value = 1; value <= 17; ++value) {
        EXPECT_EQ(sstat(), value == 1 ? 0x55 : 0x54);
        machine.r(reg_ax0) = static_cast<uint16_t>(value);
        machine.execute(0x0D0CF0);  // toppcstack = ax0
    }
    EXPECT_EQ(sstat(), 0x56);
    // The stack holds 16 entries and drops the seventeenth, so 16 comes out first. Each read pops
    // one entry, and an empty stack goes on giving its bottom entry, 1.
    for (const unsigned value : {16, 15, 14, 13, 12, 11, 10, 9, 8, 7, 6, 5, 4, 3, 2, 1, 1, 1}) {
        machine.execute(0x0D030F);  // ax0 = toppcstack
        EXPECT_EQ(machine.r(reg_ax0), value);
    }
    EXPECT_EQ(sstat(), 0x57);

    // Five pushes are too many for the count, loop and status stacks. The PC stack has room for
    // them, but its overflow bit is still set from above, since popping did not clear it; only
    // reset does here.
    for (int turn = 0; turn < 5; ++turn) {
        machine.execute(0x3C0035);  // cntr = 3
        machine.execute(0x14100E);  // do 0x0100 until ce
        machine.execute(0x040002);  // push sts
    }
    EXPECT_EQ(sstat(), 0xAA);
    machine.core.reset();
    EXPECT_EQ(sstat(), 0x55);
}

// --- Modes and pins

TEST(Adsp2115Modes, AreSwitchedByPairsOfBits) {
    Adsp2115Machine machine;
    // In each pair of bits, 11 switches a mode on, 10 switches it off, and 00 or 01 leaves it
    // alone. So 0x0C8308 clears bits 5 and 6 of 0x6F and gives 0x0F.
    for (const auto& [word, mstat] : {std::pair{0x0CC00C, 0x60},
                                      {0x0C5004, 0x60},
                                      {0x0C0FF0, 0x6F},
                                      {0x0C8308, 0x0F},
                                      {0x0C0820, 0x06}}) {
        machine.execute(static_cast<uint32_t>(word));
        EXPECT_EQ(machine.core.regs.status.mstat, mstat) << std::hex << word;
    }
}

TEST(Adsp2115Pins, AreToggledClearedAndSet) {
    Adsp2115Machine machine;
    // Here 01 toggles a pin, 10 clears it, 11 sets it and 00 keeps it; 0x0201BF thus turns 0xF
    // into 0x9. The last word depends on eq, which does not hold, so the pins stay as they are.
    for (const auto& [word, pins] :
         {std::pair{0x020FFF, 0xF}, {0x0201BF, 0x9}, {0x02054F, 0x7}, {0x020FF0, 0x7}}) {
        machine.execute(static_cast<uint32_t>(word));
        EXPECT_EQ(machine.core.regs.flags_out, pins) << std::hex << word;
    }
}

}  // namespace
}  // namespace ivra
