// Tests instructions where the manual is easy to misread, and the errors that end a program.
#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <bit>
#include <random>

#include "machine/chips/sh4/sh4_machine.h"

namespace ivra {
namespace {

constexpr uint32_t ram = Sh4Machine::ram, data = ram + 0x1000;
constexpr uint16_t nop = 0x0009;

TEST(Sh4Instructions, ResultsAndT) {
    struct {
        const char* name;
        uint16_t word;  // an instruction with n = R1 and m = R2
        uint32_t n, m, t;
        uint32_t expected_n, expected_t;
    } constexpr cases[] = {
        {"SHAD by 31", 0x412C, 3, 31, 0, 0x80000000, 0},
        {"SHAD by -1", 0x412C, 0x80000000, 0xFFFFFFFF, 0, 0xC0000000, 0},
        {"SHAD by -32", 0x412C, 0x80000000, 0xFFFFFFE0, 0, 0xFFFFFFFF, 0},
        {"SHAD by -32 of a positive number", 0x412C, 0x7FFFFFFF, 0xFFFFFFE0, 0, 0, 0},
        {"SHLD by -1", 0x412D, 0x80000000, 0xFFFFFFFF, 0, 0x40000000, 0},
        {"SHLD by -32", 0x412D, 0x80000000, 0xFFFFFFE0, 0, 0, 0},
        {"ADDC carries twice", 0x312E, 0xFFFFFFFF, 0xFFFFFFFF, 1, 0xFFFFFFFF, 1},
        {"SUBC borrows for T alone", 0x312A, 5, 5, 1, 0xFFFFFFFF, 1},
        {"NEGC of 0 with T", 0x612A, 7, 0, 1, 0xFFFFFFFF, 1},
        {"NEGC of 0 without T", 0x612A, 7, 0, 0, 0, 0},
        {"ADDV", 0x312F, 0x7FFFFFFF, 1, 0, 0x80000000, 1},
        {"SUBV", 0x312B, 0x80000000, 1, 0, 0x7FFFFFFF, 1},
        {"SUBV without overflow", 0x312B, 1, 0xFFFFFFFF, 1, 2, 0},
        {"CMP/STR with the third byte equal", 0x212C, 0x11223344, 0x99229999, 0, 0x11223344, 1},
        {"CMP/STR with bytes equal elsewhere", 0x212C, 0x11223344, 0x44112233, 1, 0x11223344, 0},
        {"XTRCT", 0x212D, 0x11223344, 0x55667788, 0, 0x77881122, 0},
        {"SWAP.B", 0x6128, 0, 0x11223344, 0, 0x11224433, 0},
        {"ROTCL", 0x4124, 0x80000000, 0, 1, 1, 1},
        {"ROTCR", 0x4125, 1, 0, 1, 0x80000000, 1},
        {"DT of 1", 0x4110, 1, 0, 0, 0, 1},
        {"ADD #-1", 0x71FF, 0, 0, 0, 0xFFFFFFFF, 0},
        {"MOVT", 0x0129, 9, 0, 1, 1, 1},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        Sh4Machine machine;
        machine.put(ram, {c.word});
        machine.core.regs.r[1] = c.n;
        machine.core.regs.r[2] = c.m;
        machine.core.regs.t = c.t;
        machine.core.run(1);
        EXPECT_EQ(machine.core.regs.r[1], c.expected_n);
        EXPECT_EQ(machine.core.regs.t, c.expected_t);
    }
}

TEST(Sh4Instructions, DivisionStepsMakeADivision) {
    // Calculates R1 / R2 in 32 steps of ROTCL R1 and DIV1 R2,R3. R3 holds the remainder. After the last step,
    // another ROTCL shifts the lowest bit of the quotient from T into R1.
    constexpr uint16_t div0u = 0x0019, rotcl_r1 = 0x4124, div1_r2_r3 = 0x3324;
    Sh4Machine machine;
    machine.put(ram, {div0u});
    for (uint32_t i = 0; i < 32; ++i) machine.put(ram + 2 + 4 * i, {rotcl_r1, div1_r2_r3});
    machine.put(ram + 0x82, {rotcl_r1});
    std::mt19937 random(1);
    for (int i = 0; i < 1000; ++i) {
        const uint32_t dividend = random() >> random() % 32, divisor = (random() >> random() % 32) | 1;
        auto& regs = machine.core.regs;
        regs.r[1] = dividend;
        regs.r[2] = divisor;
        regs.r[3] = 0;
        regs.pc = ram;
        machine.core.run(66);
        ASSERT_EQ(regs.r[1], dividend / divisor) << dividend << " / " << divisor;
    }
}

TEST(Sh4Instructions, RegistersThatAddressThemselves) {
    Sh4Machine machine;
    auto& regs = machine.core.regs;
    machine.put(ram, {0x6116, 0x2116, 0x6126, 0x021F});  // MOV.L @R1+,R1  MOV.L R1,@-R1  MOV.L @R2+,R1
    store_le<uint32_t>(&machine.memory[0x1000], data + 0x20);
    regs.r[1] = data;
    machine.core.run(1);
    EXPECT_EQ(regs.r[1], data + 0x20);
    machine.core.run(1);
    EXPECT_EQ(regs.r[1], data + 0x1C);
    EXPECT_EQ(machine.word(data + 0x1C), data + 0x20);
    regs.r[2] = data;
    machine.core.run(1);
    EXPECT_EQ(regs.r[1], data + 0x20);
    EXPECT_EQ(regs.r[2], data + 4);
}

TEST(Sh4Instructions, MultiplyAndAccumulate) {
    struct {
        const char* name;
        uint16_t word;  // MAC.W or MAC.L @R2+,@R1+
        uint32_t sr, n, m;
        uint64_t mac, expected;
    } constexpr cases[] = {
        {"MAC.W adds to 64 bits", 0x412F, 0, 0xFFFF, 2, 1, 0xFFFFFFFFFFFFFFFF},
        {"MAC.W saturates MACL alone", 0x412F, sh4::sr_s, 0x10, 0x10, 0x57FFFFFF0, 0x57FFFFFFF},
        {"MAC.W saturates below", 0x412F, sh4::sr_s, 0xFFF0, 0x10, 0x580000010, 0x580000000},
        {"MAC.L", 0x012F, 0, 0xFFFFFFFF, 3, 1, 0xFFFFFFFFFFFFFFFE},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        Sh4Machine machine;
        auto& regs = machine.core.regs;
        machine.put(ram, {c.word});
        machine.core.write(data, 4, c.n);
        machine.core.write(data + 8, 4, c.m);
        regs.r[1] = data;
        regs.r[2] = data + 8;
        regs.sr |= c.sr;
        regs.mach = static_cast<uint32_t>(c.mac >> 32);
        regs.macl = static_cast<uint32_t>(c.mac);
        machine.core.run(1);
        EXPECT_EQ(uint64_t{regs.mach} << 32 | regs.macl, c.expected);
        const uint32_t size = c.word == 0x412F ? 2 : 4;
        EXPECT_EQ(regs.r[1], data + size);
        EXPECT_EQ(regs.r[2], data + 8 + size);
    }
}

TEST(Sh4Instructions, StatusRegister) {
    Sh4Machine machine;
    auto& regs = machine.core.regs;
    constexpr uint16_t ldc_r9_sr = 0x490E, stc_sr_r10 = 0x0A02;
    machine.put(ram, {ldc_r9_sr, stc_sr_r10, ldc_r9_sr, nop});
    regs.r[1] = 1;
    regs.bank[1] = 2;
    regs.r[9] = 0xFFFFFFFF;
    machine.core.run(2);
    EXPECT_EQ(regs.r[10], sh4::sr_kept | 1);
    EXPECT_EQ(regs.r[1], 2u);
    machine.core.run(1);  // selects the same banks again
    EXPECT_EQ(regs.r[1], 2u);
    EXPECT_EQ(regs.bank[1], 1u);
}

TEST(Sh4Instructions, ByteInMemoryIsTestedAndSet) {
    Sh4Machine machine;
    machine.put(ram, {0x411B, 0x411B, 0xCF02, 0xCC01});  // TAS.B @R1 twice, OR.B #2 and TST.B #1,@(R0,GBR)
    machine.core.regs.r[1] = machine.core.regs.gbr = data;
    machine.core.run(1);
    EXPECT_EQ(machine.core.regs.t, 1u);
    machine.core.run(1);
    EXPECT_EQ(machine.core.regs.t, 0u);
    machine.core.run(2);
    EXPECT_EQ(machine.word(data), 0x82u);
    EXPECT_EQ(machine.core.regs.t, 1u);
}

TEST(Sh4Instructions, WhatEndsAProgram) {
    constexpr uint16_t bra = 0xA000, bt_s = 0x8D00;
    struct {
        std::initializer_list<uint16_t> words;
        const char* text;
    } const cases[] = {
        {{nop, 0xFFFF}, "pc 0C000002 pr 00000000 sr 40000000: invalid instruction (0C000002)"},
        {{0xC310}, "TRAPA is not implemented (0C000000)"},
        {{0x412B, nop}, "JMP to an odd address (0C000000)"},
        {{nop, bra, bra}, "instruction not allowed in a delay slot (0C000002)"},
        {{0x0018, bt_s, 0xD100}, "instruction not allowed in a delay slot (0C000002)"},
        {{0x0058, 0x023F}, "MAC.L with S set is not implemented (0C000002)"},
        {{0x440E, 0x443E}, "privileged instruction in user mode (0C000002)"},
        {{0x440E, 0x0482}, "privileged instruction in user mode (0C000002)"},
    };
    for (const auto& c : cases) {
        for (const bool plain : {false, true}) {
            Sh4Machine machine;
            machine.put(ram, c.words);
            machine.core.regs.r[1] = 1;
            machine.core.regs.r[2] = machine.core.regs.r[3] = data;
            const std::string text = fatal_text_of([&] {
                for (int i = 0; i < 3; ++i) plain ? machine.core.step() : void(machine.core.run(1));
            });
            EXPECT_TRUE(text.starts_with("sh4 M pc ") && text.ends_with(c.text)) << text;
        }
    }
    // If BT/S is not taken, the next instruction may be a branch.
    Sh4Machine machine;
    machine.put(ram, {bt_s, bra, nop, nop});
    machine.core.run(3);
    EXPECT_EQ(machine.core.regs.pc, ram + 6);
}

TEST(Sh4Instructions, EffectsNameTheRegisters) {
    using namespace sh4;
    struct {
        uint16_t word;
        uint32_t fpscr;
        uint64_t reads, writes;
    } constexpr cases[] = {
        {0x321C, 0, 1 << 1 | 1 << 2, 1 << 2},                                 // ADD R1,R2
        {0xC810, 0, 1, reg_t},                                                // TST #16,R0
        {0x6516, 0, 1 << 1 | reg_memory, 1 << 1 | 1 << 5},                    // MOV.L @R1+,R5
        {0xF240, fpscr_pr, 15 * reg_fr0 << 2 | reg_fpscr, 3 * reg_fr0 << 2},  // FADD DR4,DR2
        {0xF23C, fpscr_sz, reg_xf | reg_fpscr, 3 * reg_fr0 << 2},             // FMOV XD2,DR2
    };
    for (const auto& c : cases) {
        const Sh4Effects effects = sh4_effects(sh4_decode(c.word, 0), c.fpscr);
        EXPECT_EQ(effects.reads, c.reads) << std::hex << c.word;
        EXPECT_EQ(effects.writes, c.writes) << std::hex << c.word;
    }
}

using RegisterWords = std::array<uint32_t, sizeof(Sh4Registers) / 4>;

bool in_set(uint64_t set, size_t word) {
    const size_t bank = 46, xf = 54;
    return set >> (word < bank ? word : word < xf ? bank : bank + 1) & 1;
}

// Runs almost every instruction on two cores, with different values in the registers that the instruction
// doesn't read. The results must be the same, and only the registers that the instruction writes may change.
TEST(Sh4Instructions, EffectsAreComplete) {
    constexpr size_t pc = 16, sr = 26, t = 27, fpscr = 29;
    constexpr uint32_t sr_varied = sh4::sr_rb | sh4::sr_bl | sh4::sr_m | sh4::sr_q | sh4::sr_imask;
    std::mt19937 random(1);
    Sh4Machine one, other;
    for (Sh4Machine* machine : {&one, &other}) {
        machine->core.unmap(ram, Sh4Machine::ram_size);  // so that every access reaches the bus
        machine->on_read = [](uint32_t address, uint32_t) { return address * 0x9E3779B97F4A7C15; };
    }
    const auto run = [](Sh4Machine& machine, const Sh4Op& op, const RegisterWords& words) {
        machine.accesses.clear();
        machine.core.regs = std::bit_cast<Sh4Registers>(words);
        sh4_instructions()[op.row].execute(machine.core, op);
        return std::bit_cast<RegisterWords>(machine.core.regs);
    };
    for (const Sh4Instruction& row : sh4_instructions()) {
        const std::string_view name = row.name;
        if (name == "TRAPA #imm" || name == "INVALID" || name.ends_with(",FPSCR")) continue;
        // These instructions are fatal in double precision.
        const bool single_only = name.starts_with("FLDI") || name.starts_with("FMAC") || name == "FSCHG";
        for (int i = 0; i < 200; ++i) {
            const auto word = static_cast<uint16_t>(row.value | (random() & ~row.mask));
            const Sh4Op op = sh4_decode(word, 0x1000);
            if (&sh4_instructions()[op.row] != &row) continue;
            const uint32_t mode = i % 3 == 1 ? sh4::fpscr_sz : i % 3 == 2 && !single_only ? sh4::fpscr_pr : 0;
            const Sh4Effects effects = sh4_effects(op, mode);
            const bool addresses = (effects.reads | effects.writes) & sh4::reg_memory;
            RegisterWords words, varied;
            for (size_t n = 0; n < words.size(); ++n) {
                const auto value = [&]() -> uint32_t {
                    if (n == pc) return 0x1000;
                    if (n == sr) return (random() & sr_varied) | sh4::sr_md;
                    if (n == t) return random() & 1;
                    if (n == fpscr) return mode | (random() & sh4::fpscr_fr);
                    return addresses ? random() & 0x07FFFFFE : random() & ~1u;
                };
                words[n] = value();
                varied[n] = in_set(effects.reads, n) ? words[n] : value();
            }
            const RegisterWords after = run(one, op, words), varied_after = run(other, op, varied);
            for (size_t n = 0; n < words.size(); ++n) {
                if (n == pc) continue;
                const bool written = in_set(effects.writes, n);
                ASSERT_EQ(varied_after[n], written ? after[n] : varied[n]) << name << " " << n;
                ASSERT_TRUE(written || after[n] == words[n]) << name << " " << n;
            }
            ASSERT_EQ(one.accesses, other.accesses) << name;
            const bool stores =
                std::ranges::any_of(one.accesses, [](const auto& a) { return a.kind == 'w'; });
            ASSERT_EQ(!one.accesses.empty(), addresses) << name;
            ASSERT_EQ(stores, (effects.writes & sh4::reg_memory) != 0) << name;
        }
    }
}

}  // namespace
}  // namespace ivra
