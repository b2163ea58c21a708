/*
 * Restores saved ARM7 states of 152 bytes into a core and checks the registers and the state read
 * back. numbered_state gives nearly every word its own value, so a register taken from the wrong
 * bank shows up as a wrong number. Other tests cover values the core refuses and the comparison of
 * register sets.
 */
#include "base/state.h"

#include <gtest/gtest.h>

#include <numeric>

#include "machine/chips/arm7/arm7_machine.h"

namespace ivra {
namespace {

using namespace arm7;

// Words 0 to 36 hold their index, except for the CPSR in word 9.
std::vector<uint8_t> numbered_state(uint32_t cpsr) {
    std::vector<uint32_t> words(38);
    std::iota(words.begin(), words.end(), 0u);
    words[9] = cpsr;
    words[37] = 0x0001;  // the IRQ line is active, the FIQ line is not
    std::vector<uint8_t> bytes(152);
    std::memcpy(bytes.data(), words.data(), bytes.size());
    return bytes;
}

TEST(Arm7State, HasEveryRegisterInThePlaceOfItsMode) {
    struct Case {
        uint32_t mode, r8, r13, spsr;
    };
    // Mode 0x15 is not a valid one: it uses the user registers and has no SPSR, but keeps its
    // number when saved again.
    for (const Case& c : {Case{user, 10, 15, 0}, Case{fiq, 17, 22, 32}, Case{irq, 10, 24, 33},
                          Case{supervisor, 10, 26, 34}, Case{undefined, 10, 30, 36}, Case{0x15, 10, 15, 0}}) {
        const std::vector<uint8_t> bytes = numbered_state(c.mode);
        Arm7Machine machine;
        // No case uses abort mode, so each restore has to replace the bank of another mode.
        machine.core.set_cpsr(abort);
        ASSERT_TRUE(restore_state(machine.core, bytes));
        Arm7Registers& regs = machine.core.regs;
        EXPECT_EQ(regs.r[7], 7u);
        EXPECT_EQ(regs.pc(), 8u);
        EXPECT_EQ(regs.r[8], c.r8) << c.mode;
        EXPECT_EQ(regs.r[13], c.r13) << c.mode;
        EXPECT_EQ(regs.spsr() ? *regs.spsr() : 0, c.spsr) << c.mode;
        EXPECT_EQ(regs.lines, irq_off);
        EXPECT_EQ(state_of(machine.core), bytes) << c.mode;

        const Arm7Registers before = regs;
        EXPECT_FALSE(restore_state(machine.core, std::span(bytes).first(151)));
        EXPECT_EQ(regs, before);
    }
}

TEST(Arm7State, WhatCannotBeIsNotTakenOver) {
    std::vector<uint8_t> bytes = numbered_state(user | thumb);
    bytes[32] = 3;  // an odd program counter
    Arm7Machine machine;
    ASSERT_TRUE(restore_state(machine.core, bytes));
    EXPECT_EQ(machine.core.regs.cpsr, user);
    // Without thumb state the program counter is rounded down to a whole word, so 3 becomes 0.
    EXPECT_EQ(machine.core.regs.pc(), 0u);
}

TEST(Arm7State, EqualForAProgramThatStaysInItsMode) {
    Arm7Machine machine;
    ASSERT_TRUE(restore_state(machine.core, numbered_state(irq)));
    const Arm7Registers start = machine.core.regs;
    Arm7Registers& regs = machine.core.regs;
    // In irq mode r[13] is another register, but the user one still counts in the comparison.
    regs.of_user(13) = 99;
    EXPECT_NE(regs, start);
    regs = start;
    machine.core.set_cpsr(system);
    machine.core.set_cpsr(start.cpsr);
    EXPECT_EQ(regs, start);
}

}  // namespace
}  // namespace ivra
