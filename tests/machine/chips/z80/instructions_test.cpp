// What single steps from a given state don't show.
#include "machine/chips/z80/instructions.h"

#include <gtest/gtest.h>

#include <random>
#include <set>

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

// SCF shows flags 3 and 5 of A alone after an instruction that computed flags, else those of A or F.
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

// --- What lap skipping is told

Z80Registers run_from(const Z80Registers& start, uint8_t opcode, uint8_t next) {
    Z80Machine machine{opcode, next};
    machine.core.regs = start;
    machine.core.step();
    return machine.core.regs;
}

// Runs an instruction to see that it touches nothing else than is said of it.
void expect_true(const Z80BranchKind& kind, Z80Registers start, uint8_t opcode, uint8_t next) {
    Z80Registers end = run_from(start, opcode, next);
    EXPECT_EQ((end.f() ^ start.f()) & ~kind.flags_written, 0) << "writes flags";
    Z80Registers other_flags = start;
    other_flags.f() ^= 0xFF & ~kind.flags_read;
    Z80Registers other_end = run_from(other_flags, opcode, next);
    EXPECT_EQ((end.f() ^ other_end.f()) & kind.flags_written, 0) << "reads flags";
    EXPECT_EQ(end.pc, other_end.pc) << "reads flags";

    for (const unsigned reg : {0, 1, 2, 3, 4, 5, 7}) {
        SCOPED_TRACE(reg);
        const bool reads = kind.reads >> reg & 1, writes = kind.writes >> reg & 1;
        if (!writes) {
            EXPECT_EQ(end.byte(reg), start.byte(reg)) << "writes the register";
        }
        if (reads) continue;
        Z80Registers other = start;
        other.byte(reg) ^= 0xFF;
        other_end = run_from(other, opcode, next);
        if (!writes) other_end.byte(reg) = end.byte(reg);
        other_end.wz = end.wz;
        EXPECT_EQ(end, other_end) << "reads the register";
    }
}

TEST(Z80BranchKind, TellsAllThatAnInstructionReadsAndWrites) {
    std::mt19937 random(1);
    const auto known = [&](uint8_t opcode, uint8_t next) {
        const Z80BranchKind kind = z80_branch_kind(opcode, next);
        if (kind.role == Z80BranchKind::Role::Unknown) return false;
        SCOPED_TRACE(testing::Message() << std::hex << int{opcode} << " " << int{next});
        for (int turn = 0; turn < 10; ++turn) {
            Z80Registers start{};
            start.pc = 0x8000;
            for (uint16_t* pair : {&start.af, &start.bc, &start.de, &start.hl})
                *pair = static_cast<uint16_t>(random());
            expect_true(kind, start, opcode, next);
        }
        return true;
    };
    unsigned known_opcodes = 0;
    for (unsigned opcode = 0; opcode < 256; ++opcode)
        if (opcode != 0xCB) known_opcodes += known(static_cast<uint8_t>(opcode), 2);
    EXPECT_EQ(known_opcodes, 145u);
    for (unsigned next = 0; next < 256; ++next)
        EXPECT_EQ(known(0xCB, static_cast<uint8_t>(next)), next >> 6 == 1 && (next & 7) != 6) << next;
}

TEST(Z80BranchKind, KnowsTheEndsOfCountedLoops) {
    using enum Z80BranchKind::Role;
    EXPECT_EQ(z80_branch_kind(0x10, 0).role, DecrementAndJump);
    EXPECT_EQ(z80_branch_kind(0x3D, 0).role, Decrement);  // DEC A
    EXPECT_EQ(z80_branch_kind(0x3D, 0).writes, 0x80);
    EXPECT_EQ(z80_branch_kind(0x3C, 0).role, Ordinary);  // INC A
    std::set<unsigned> tests_z;
    for (unsigned opcode = 0; opcode < 256; ++opcode)
        if (z80_branch_kind(static_cast<uint8_t>(opcode), 0).tests_z()) tests_z.insert(opcode);
    EXPECT_EQ(tests_z, (std::set<unsigned>{0x20, 0x28, 0xC2, 0xCA}));
}

}  // namespace
}  // namespace ivra
