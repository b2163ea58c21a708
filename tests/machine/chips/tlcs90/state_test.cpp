/*
 * Checks saving, reset and instruction decoding of the TLCS-90 core. A saved state is replayed
 * from the middle of a program and must lead to the same registers again. Decoding is observed
 * through the machine's count of bus reads, which drops to 0 when an instruction in ROM runs a
 * second time.
 */
#include "base/state.h"

#include <gtest/gtest.h>

#include <csignal>

#include "machine/chips/tlcs90/tlcs90_machine.h"

namespace ivra {
namespace {

TEST(Tlcs90State, ContinuesWhereItWasSaved) {
    Tlcs90Machine machine{0x03, 0x86, 0x08, 0x96};  // EI, INC A, EX DE,HL, INC SP
    machine.core.regs.other_hl = 0x1234;
    machine.core.regs.hl = 0x5678;
    machine.core.step();
    const std::vector<uint8_t> saved = state_of(machine.core);
    machine.steps(3);
    const Tlcs90Registers expected = machine.core.regs;

    ASSERT_TRUE(restore_state(machine.core, saved));
    machine.steps(3);
    EXPECT_EQ(machine.core.regs, expected);
    EXPECT_TRUE(expected.af & tlcs90::flag_i);

    // One byte too few is refused, and the registers stay as they were.
    EXPECT_FALSE(restore_state(machine.core, std::span(saved).first(saved.size() - 1)));
    EXPECT_EQ(machine.core.regs, expected);
}

TEST(Tlcs90State, ResetKeepsWhatTheProcessorKeeps) {
    Tlcs90Machine machine;
    Tlcs90Registers& regs = machine.core.regs;
    regs.af = regs.hl = regs.other_bc = 0xFFFF;
    regs.halted = regs.ei_pending = true;
    Tlcs90Registers expected = regs;
    machine.core.reset();
    expected.pc = 0;
    expected.af = 0xFFDF;
    expected.halted = expected.ei_pending = false;
    EXPECT_EQ(regs, expected);
}

// The ROM lies below 0x4000.
TEST(Tlcs90Decoding, HappensOnceInRomAndEveryTimeElsewhere) {
    struct Case {
        uint16_t address;
        unsigned reads;  // bytes read when the instruction runs a second time
    };
    // At 0x3FFD the three bytes end at 0x3FFF, all in ROM. At 0x3FFE the last one is at 0x4000, so
    // all three are read again. At 0xFFFE the address wraps and the PC ends at 0x0001.
    for (const Case& c :
         {Case{0x0000, 0}, Case{0x3FFD, 0}, Case{0x3FFE, 3}, Case{0x4000, 3}, Case{0xFFFE, 3}}) {
        Tlcs90Machine machine;
        uint16_t end = c.address;
        for (const uint8_t byte : {0x3A, 0x34, 0x12}) machine.memory[end++] = byte;  // LD HL,nn
        for (const unsigned reads : {3u, c.reads}) {
            machine.core.regs.pc = c.address;
            machine.core.regs.hl = 0;
            machine.reads = 0;
            machine.core.step();
            EXPECT_EQ(machine.reads, reads) << c.address;
            EXPECT_EQ(machine.core.regs.hl, 0x1234) << c.address;
            EXPECT_EQ(machine.core.regs.pc, end) << c.address;
        }
    }
}

TEST(Tlcs90Decoding, EndsTheProgramAtAnUnknownInstruction) {
    Tlcs90Machine machine{0xE2, 0x00};
    EXPECT_EXIT(machine.core.step(), testing::KilledBySignal(SIGABRT),
                "FATAL: TLCS-90: unknown instruction at 8000\n");
}

}  // namespace
}  // namespace ivra
