/*
 * Executes single ARM7 instructions and compares registers, flags, memory and cycles with tables
 * of expected values. Most tables go through check(), which builds a new machine for each case,
 * sets its registers and steps once. Stores and undefined instructions have their own loops,
 * because they are judged by memory or by the state that the trap saves. The last test has no
 * table: it gives random words to two machines that look up instructions differently and requires
 * equal results.
 */
#include "machine/chips/arm7/instructions.h"

#include <gtest/gtest.h>

#include <random>
#include <utility>

#include "machine/chips/arm7/arm7_machine.h"
#include "machine/chips/arm7/disassembler.h"

namespace ivra {
namespace {

using namespace arm7;

constexpr uint32_t N = flag_n, Z = flag_z, C = flag_c, V = flag_v;

// Registers missing from `after` are not checked. The flags are compared as a whole, so a case
// must also list those that the instruction leaves alone.
struct Case {
    uint32_t word;
    const char* text;
    std::vector<std::pair<unsigned, uint32_t>> before;  // register numbers and their values
    uint32_t flags_before;
    std::vector<std::pair<unsigned, uint32_t>> after;  // the value for R15 is the next instruction's address
    uint32_t flags_after;
    uint32_t cycles;
};

// Runs each case at 0x1000. All words in memory differ, so that a loaded value reveals which address it came
// from.
void check(std::initializer_list<Case> cases) {
    for (const Case& c : cases) {
        EXPECT_EQ(arm7_disassemble(c.word, 0x1000), c.text);
        Arm7Machine machine{c.word, 0x11223344};
        // The low bits of 0x1003 and 0xFF show that loading R15 clears them: the program continues
        // at 0x1000 and 0xFC.
        machine.put(0x2000, {0x80ABCD01, 0x00001003, 0x000000FF});
        for (const auto& [number, value] : c.before) machine.core.regs.r[number] = value;
        machine.core.regs.cpsr |= c.flags_before;
        EXPECT_EQ(machine.core.step(), c.cycles) << c.text;
        for (const auto& [number, value] : c.after)
            EXPECT_EQ(number == 15 ? machine.core.regs.pc() : machine.core.regs.r[number], value)
                << c.text << ": r" << number;
        EXPECT_EQ(machine.core.regs.cpsr & all_flags, c.flags_after) << c.text;
    }
}

// Immediate shifts by 32 and RRX are encoded with the amount 0. Shifts by a register use its low
// byte and take one more cycle: 0x100 counts as 0 and keeps the carry, LSL by 32 moves bit 0 into
// the carry, and LSL by 33 clears it. A rotated immediate also sets the carry from its bit 31, as
// #0x80000000 does, while #0xff leaves it alone. With the carry clear, SBC subtracts one more: 5 -
// 3 - 1 = 1.
TEST(Arm7Instructions, SecondOperandAndFlags) {
    check({
        {0xE1B00021, "movs r0, r1, lsr #32", {{1, 0x80000000}}, 0, {{0, 0}}, Z | C, 1},
        {0xE1B00041, "movs r0, r1, asr #32", {{1, 0x80000000}}, 0, {{0, 0xFFFFFFFF}}, N | C, 1},
        {0xE1B00061, "movs r0, r1, rrx", {{1, 2}}, C | V, {{0, 0x80000001}}, N | V, 1},
        {0xE1B00211, "movs r0, r1, lsl r2", {{1, 5}, {2, 0x100}}, C, {{0, 5}}, C, 2},
        {0xE1B00211, "movs r0, r1, lsl r2", {{1, 5}, {2, 32}}, 0, {{0, 0}}, Z | C, 2},
        {0xE1B00211, "movs r0, r1, lsl r2", {{1, 5}, {2, 33}}, C, {{0, 0}}, Z, 2},
        {0xE1B00231, "movs r0, r1, lsr r2", {{1, 0x80000000}, {2, 32}}, 0, {{0, 0}}, Z | C, 2},
        {0xE1B00231, "movs r0, r1, lsr r2", {{1, 0x80000000}, {2, 255}}, C, {{0, 0}}, Z, 2},
        {0xE1B00251, "movs r0, r1, asr r2", {{1, 0x80000000}, {2, 99}}, 0, {{0, 0xFFFFFFFF}}, N | C, 2},
        {0xE1B00271, "movs r0, r1, ror r2", {{1, 0x80000001}, {2, 64}}, 0, {{0, 0x80000001}}, N | C, 2},
        {0xE1B00271, "movs r0, r1, ror r2", {{1, 0x80000001}, {2, 33}}, 0, {{0, 0xC0000000}}, N | C, 2},
        {0xE21000FF, "ands r0, r0, #0xff", {{0, 0x101}}, C | V, {{0, 1}}, C | V, 1},
        {0xE2100102, "ands r0, r0, #0x80000000", {{0, 0xF0000000}}, 0, {{0, 0x80000000}}, N | C, 1},
        {0xE1500001, "cmp r0, r1", {{0, 0}, {1, 1}}, C, {{0, 0}}, N, 1},
        {0xE0900001, "adds r0, r0, r1", {{0, 0x7FFFFFFF}, {1, 1}}, 0, {{0, 0x80000000}}, N | V, 1},
        {0xE0D10002, "sbcs r0, r1, r2", {{1, 5}, {2, 3}}, 0, {{0, 1}}, C, 1},
        {0xE0F10002, "rscs r0, r1, r2", {{1, 5}, {2, 3}}, C, {{0, 0xFFFFFFFE}}, N, 1},
    });
}

// R15 reads as the instruction's address plus 8, or plus 12 if a register gives the shift amount:
// 0x100C + (1 << 4) = 0x101C. Writing it drops the two low bits and adds two cycles, so MOV takes
// 3 instead of 1 and LDR 5 instead of 3. An instruction whose condition fails takes one cycle and
// changes nothing else; condition 15 never holds.
TEST(Arm7Instructions, ProgramCounterAsOperand) {
    check({
        {0xE28F0000, "add r0, pc, #0x0", {}, 0, {{0, 0x1008}, {15, 0x1004}}, 0, 1},
        {0xE08F0211, "add r0, pc, r1, lsl r2", {{1, 1}, {2, 4}}, 0, {{0, 0x101C}}, 0, 2},
        {0xE1A0F001, "mov pc, r1", {{1, 0x2003}}, 0, {{15, 0x2000}}, 0, 3},
        {0xE1A0F211, "mov pc, r1, lsl r2", {{1, 0x200}, {2, 4}}, 0, {{15, 0x2000}}, 0, 4},
        {0xE580F000, "str pc, [r0, #0x0]", {{0, 0x1004}}, 0, {}, 0, 2},
        {0xE51F0004, "ldr r0, [pc, #-0x4]", {}, 0, {{0, 0x11223344}}, 0, 3},
        {0xE591F004, "ldr pc, [r1, #0x4]", {{1, 0x2000}}, 0, {{15, 0x1000}}, 0, 5},
        {0xE5D1F008, "ldrb pc, [r1, #0x8]", {{1, 0x2000}}, 0, {{15, 0xFC}}, 0, 5},
        {0xEAFFFFFE, "b 0x1000", {}, 0, {{15, 0x1000}}, 0, 3},
        {0xEB000000, "bl 0x1008", {}, 0, {{14, 0x1004}, {15, 0x1008}}, 0, 3},
        {0xE12FFF10, "bx r0", {{0, 0x2003}}, 0, {{15, 0x2000}}, 0, 3},
        {0x0A000000, "beq 0x1008", {}, N | C | V, {{15, 0x1004}}, N | C | V, 1},
        {0xFFFFFFFF, "swinv 0xffffff", {}, Z, {{15, 0x1004}}, Z, 1},
    });
}

// The time depends on how many low bytes of the multiplier are significant: 0x12345678 needs four
// steps, 0x100 two, and 0xFFFFFFFF just one in MUL, as it is -1. Accumulating and long results add
// one cycle each. C and V stay as they were. For long results, N is bit 63 and Z covers all 64
// bits, as in the last case, where the sum wraps to 0.
TEST(Arm7Instructions, Multiplications) {
    check({
        {0xE0100291, "muls r0, r1, r2", {{1, 3}, {2, 0xFFFFFFFF}}, C | V, {{0, 0xFFFFFFFD}}, N | C | V, 2},
        {0xE0000291, "mul r0, r1, r2", {{1, 3}, {2, 0x12345678}}, 0, {{0, 0x369D0368}}, 0, 5},
        {0xE0203291, "mla r0, r1, r2, r3", {{1, 3}, {2, 0x100}, {3, 7}}, 0, {{0, 0x307}}, 0, 4},
        {0xE0D10392,
         "smulls r0, r1, r2, r3",
         {{2, 0xFFFFFFFF}, {3, 1}},
         0,
         {{0, 0xFFFFFFFF}, {1, 0xFFFFFFFF}},
         N,
         3},
        {0xE0910392, "umulls r0, r1, r2, r3", {{2, 0xFFFFFFFF}, {3, 1}}, 0, {{0, 0xFFFFFFFF}, {1, 0}}, 0, 3},
        {0xE0B10392,
         "umlals r0, r1, r2, r3",
         {{0, 0xFFFFFFFF}, {1, 0xFFFFFFFF}, {2, 1}, {3, 1}},
         0,
         {{0, 0}, {1, 0}},
         Z,
         4},
    });
}

// A word from an unaligned address is the aligned word rotated: at 0x2002, 0x80ABCD01 becomes
// 0xCD0180AB. LDRH rotates likewise, but LDRSH from an odd address extends the single byte there,
// 0x80 at 0x2003. If the base is also the destination, the loaded value wins over the new address.
TEST(Arm7Instructions, LoadsOfOneRegister) {
    check({
        {0xE5910002, "ldr r0, [r1, #0x2]", {{1, 0x2000}}, 0, {{0, 0xCD0180AB}}, 0, 3},
        {0xE4911004, "ldr r1, [r1], #0x4", {{1, 0x2000}}, 0, {{1, 0x80ABCD01}}, 0, 3},
        {0xE4F10001, "ldrbt r0, [r1], #0x1", {{1, 0x2003}}, 0, {{0, 0x80}, {1, 0x2004}}, 0, 3},
        {0xE1D100B0, "ldrh r0, [r1, #0x0]", {{1, 0x2001}}, 0, {{0, 0x010000CD}}, 0, 3},
        {0xE1D100F0, "ldrsh r0, [r1, #0x0]", {{1, 0x2002}}, 0, {{0, 0xFFFF80AB}}, 0, 3},
        {0xE1D100F0, "ldrsh r0, [r1, #0x0]", {{1, 0x2003}}, 0, {{0, 0xFFFFFF80}}, 0, 3},
        {0xE13100D2, "ldrsb r0, [r1, -r2]!", {{1, 0x2004}, {2, 2}}, 0, {{0, 0xFFFFFFAB}, {1, 0x2002}}, 0, 3},
        {0xE1020091, "swp r0, r1, [r2]", {{2, 0x2001}}, 0, {{0, 0x0180ABCD}}, 0, 4},
    });
}

TEST(Arm7Instructions, Stores) {
    // All cases use R1 as the base, so `r1` is the expected address after the write-back, or the
    // unchanged one without it.
    struct Store {
        uint32_t word;
        std::vector<std::pair<unsigned, uint32_t>> before;
        uint32_t address;
        std::vector<uint32_t> stored;
        uint32_t r1;
        uint32_t cycles;
    };
    // Stores ignore the low address bits that don't fit their size, but the write-back keeps them:
    // 0x2003 + 4 = 0x2007. R15 is stored as 0x100C, 12 ahead. STM stores the old base if it is the
    // first register in the list, otherwise the new one. An empty list stores R15 and moves the
    // base by 0x40, as if all 16 registers were listed.
    for (const Store& c : {
             Store{0xE581F000, {{1, 0x2000}}, 0x2000, {0x100C}, 0x2000, 2},        // str pc, [r1]
             Store{0xE4811004, {{1, 0x2003}}, 0x2000, {0x2003}, 0x2007, 2},        // str r1, [r1], #4
             Store{0xE6A10002, {{1, 0x2000}, {2, 8}}, 0x2000, {0x10}, 0x2008, 2},  // strt r0, [r1], r2
             Store{0xE16100B2, {{1, 0x2004}}, 0x2000, {0x00100000}, 0x2002, 2},    // strh r0, [r1, #-2]!
             Store{0xE5C10001, {{1, 0x2000}, {0, 0x1FF}}, 0x2000, {0xFF00}, 0x2000, 2},  // strb r0, [r1, #1]
             Store{0xE8A10003, {{1, 0x2000}}, 0x2000, {0x10, 0x2008}, 0x2008, 3},       // stmia r1!, {r0, r1}
             Store{0xE8A10006, {{1, 0x2000}, {2, 2}}, 0x2000, {0x2000, 2}, 0x2008, 3},  // stmia r1!, {r1, r2}
             Store{0xE9218001, {{1, 0x2008}}, 0x2000, {0x10, 0x100C}, 0x2000, 3},       // stmdb r1!, {r0, pc}
             Store{0xE8010005, {{1, 0x2006}, {2, 2}}, 0x2000, {0x10, 2}, 0x2006, 3},    // stmda r1, {r0, r2}
             Store{0xE9A10000, {{1, 0x2000}}, 0x2004, {0x100C}, 0x2040, 2},             // stmib r1!, {}
             Store{0xE1410090, {{1, 0x2001}, {0, 0x1FF}}, 0x2000, {0xFF00}, 0x2001, 4},  // swpb r0, r0, [r1]
         }) {
        Arm7Machine machine{c.word};
        // Must precede the loop over `before`, in which the byte stores replace this value by
        // 0x1FF to show that only the low byte is written.
        machine.core.regs.r[0] = 0x10;
        for (const auto& [number, value] : c.before) machine.core.regs.r[number] = value;
        const std::string text = arm7_disassemble(c.word, 0x1000);
        EXPECT_EQ(machine.core.step(), c.cycles) << text;
        for (size_t i = 0; i < c.stored.size(); ++i)
            EXPECT_EQ(machine.word(c.address + static_cast<uint32_t>(i) * 4), c.stored[i]) << text;
        EXPECT_EQ(machine.core.regs.r[1], c.r1) << text;
    }
}

// The lowest register gets the lowest address, also when counting down: LDMDA from 0x2006 reads
// 0x2000 and 0x2004 and leaves 0x1FFE in the base. A loaded base wins over the write-back. An
// empty list loads R15 and moves the base by 0x40.
TEST(Arm7Instructions, LoadsOfManyRegisters) {
    check({
        {0xE8B00003, "ldmia r0!, {r0, r1}", {{0, 0x2000}}, 0, {{0, 0x80ABCD01}, {1, 0x1003}}, 0, 4},
        {0xE8310005,
         "ldmda r1!, {r0, r2}",
         {{1, 0x2006}},
         0,
         {{0, 0x80ABCD01}, {1, 0x1FFE}, {2, 0x1003}},
         0,
         4},
        {0xE8B18001,
         "ldmia r1!, {r0, pc}",
         {{1, 0x2000}},
         0,
         {{0, 0x80ABCD01}, {1, 0x2008}, {15, 0x1000}},
         0,
         6},
        {0xE8B10000, "ldmia r1!, {}", {{1, 0x2004}}, 0, {{1, 0x2044}, {15, 0x1000}}, 0, 5},
    });
}

TEST(Arm7Instructions, WhatDoesNotExistTakesTheUndefinedTrap) {
    for (const uint32_t word : {
             0xEE010F10u,  // mcr
             0xED900100u,  // ldc
             0xE7F000F0u,  // a register offset shifted by a register
             0xE16F0F11u,  // clz
             0xE12FFF30u,  // blx
             0xE1C100D0u,  // ldrd
             0xE0C100F2u,  // strd
             0xE3400001u,  // movt
             0xE0400090u,  // umaal
             0xE1000190u,  // swp with an invalid bit
         }) {
        Arm7Machine machine{word};
        // Starting in user mode with the carry set makes the old status differ from the new one,
        // so the test can tell that the trap saves the former and keeps the flags.
        machine.core.regs.cpsr = user | C;
        EXPECT_EQ(machine.core.step(), 3u) << std::hex << word;
        EXPECT_EQ(machine.core.regs.pc(), 4u);
        EXPECT_EQ(machine.core.regs.r[14], 0x1004u);
        EXPECT_EQ(machine.core.regs.cpsr, undefined | C | irq_off);
        EXPECT_EQ(*machine.core.regs.spsr(), user | C);
    }
}

// run() and step() find an instruction's function in different ways.
TEST(Arm7Instructions, RunAndStepAreTheSame) {
    // Both machines live through all rounds, so registers and memory left by one instruction are
    // the input of the next.
    std::mt19937 random(7);
    Arm7Machine fast, plain;
    plain.core.decoded = false;
    for (unsigned round = 0; round < 20000; ++round) {
        auto word = static_cast<uint32_t>(random());
        // These instructions are identified by many bits. Changing one bit makes some of them undefined.
        constexpr uint32_t narrow[] = {0x012FFF10, 0x010F1000, 0x014F2000, 0x0129F003,
                                       0x0169F004, 0x0328F4F0, 0x01012093, 0x01434095};
        // The shift binds tighter than the XOR, so this flips one of the bits 0 to 27. The
        // condition above them is set next.
        if (round % 2) word = narrow[random() % std::size(narrow)] ^ 1u << random() % 28;
        // Seven of eight words are unconditional; otherwise many rounds would only test that a
        // failed condition skips the instruction.
        word = (word & 0x0FFFFFFF) | (random() % 8 ? 0xE0000000 : static_cast<uint32_t>(random()) << 28);
        for (Arm7Machine* machine : {&fast, &plain}) {
            machine->accesses.clear();
            // The new word replaces the previous one at the same address, so this also checks that
            // nothing remembered about the old word is executed.
            machine->put(0x1000, {word});
            machine->core.regs.jump(0x1000);
        }
        const std::string text = arm7_disassemble(word, 0x1000);
        ASSERT_EQ(fast.core.run(1), plain.core.run(1)) << text;
        ASSERT_EQ(fast.core.regs, plain.core.regs) << text;
        ASSERT_EQ(fast.accesses, plain.accesses) << text;
        ASSERT_EQ(fast.ram, plain.ram) << text;
        // Never picks R15, which the jump sets in each round. Shifting by 0 to 19 bits mixes large
        // values with ones as small as 13 bits, which more often serve as addresses inside the
        // RAM.
        const unsigned number = random() % 15;
        fast.core.regs.r[number] = plain.core.regs.r[number] =
            static_cast<uint32_t>(random()) >> random() % 20;
    }
    EXPECT_EQ(fast.core.instructions, plain.core.instructions);
}

}  // namespace
}  // namespace ivra
