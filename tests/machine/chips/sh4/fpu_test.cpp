// Checks the FPU's results bit for bit.
#include <gtest/gtest.h>

#include <cmath>
#include <random>

#include "machine/chips/sh4/fpu_arithmetic.h"
#include "machine/chips/sh4/fsca_table.h"
#include "machine/chips/sh4/sh4_machine.h"

namespace ivra {
namespace {

using namespace sh4;

// Checks the SH-4's floating-point results in two ways. The sums of products and the sine table
// are called directly and compared with the host's std::fma(), std::sin() and std::cos(), or with
// a second implementation. The remaining tests put instruction words into RAM, set registers, run
// an exact number of instructions and compare what the registers hold. Registers are raw 32-bit
// words, so most values pass through bits_of() and single() on their way in and out.
constexpr uint32_t ram = Sh4Machine::ram, data = ram + 0x1000;

// Comparing bits tells 0 from -0 and one NaN from another, which == on floats can't do.
uint32_t bits_of(float value) {
    return std::bit_cast<uint32_t>(value);
}
float single(uint32_t bits) {
    return std::bit_cast<float>(bits);
}

// --- Sums of products

// Numbers that hit the corner cases of rounding more often than random bits do.
class Numbers {
public:
    float any() {
        // Zero, the ends of the subnormal and normal ranges, the neighbours of 1, infinity and
        // several NaNs are among these. The shift by 31 in case 0 gives them a random sign.
        static constexpr uint32_t special[] = {
            0x00000000, 0x00000001, 0x007FFFFF, 0x00800000, 0x00800001, 0x3F7FFFFF, 0x3F800000, 0x3F800001,
            0x33800000, 0x7F7FFFFF, 0x7F800000, 0x7F800001, 0x7FC00000, 0x7FC12345, 0x1F800000, 0x20000001,
        };
        switch (random_() % 4) {
            case 0: return single(special[random_() % std::size(special)] | random_() << 31);
            // Keeps the sign and 24 low bits, so the magnitude lies between 0.5 and just below 2,
            // where products and sums meet at similar exponents.
            case 1: return single(0x3F000000 + (random_() & 0x80FFFFFF));
            // Any sign and exponent with a single bit set in the fraction, which makes products
            // short and exact ties in rounding likelier.
            case 2: return single((random_() & 0xFF800000) | 1u << random_() % 23);
            default: return single(static_cast<uint32_t>(random_()));
        }
    }
    // Returns a number to add to a * b. It is often close to -a * b, so that the sum is nearly 0.
    float addend(float a, float b) {
        // Moves the rounded product by -2 to 2 in its bit pattern. When the leading digits cancel,
        // what remains depends on the digits that rounding the product would have lost.
        return random_() % 2 ? any() : single(bits_of(-a * b) + random_() % 5 - 2);
    }

private:
    // The fixed seed gives the same numbers in every run, so a failure can be repeated.
    std::mt19937 random_{1};
};

TEST(Sh4Fpu, MultiplyAndAddIsRoundedOnce) {
    // The exact product is 1 - 2^-46. Rounding it before the addition would give 1, and the sum
    // would be 0.
    EXPECT_EQ(exact_sums.fmac(1 + 0x1p-23f, 1 - 0x1p-23f, -1), -0x1p-46f);
    Numbers numbers;
    for (int i = 0; i < 1'000'000; ++i) {
        const float a = numbers.any(), b = numbers.any(), c = numbers.addend(a, b);
        const float sum = exact_sums.fmac(a, b, c), expected = std::fma(a, b, c);
        // Any NaN will do here, since the host may choose other NaN bits than the SH-4.
        ASSERT_TRUE(bits_of(sum) == bits_of(expected) || (std::isnan(sum) && std::isnan(expected)))
            << std::hexfloat << a << " * " << b << " + " << c << " = " << expected << ", not " << sum;
    }
}

// Runs the two implementations on the same numbers: fused_sums relies on the host's FMA,
// exact_sums does without. Unlike in the comparison with std::fma(), even the bits of a NaN must
// agree, or results would depend on the host.
TEST(Sh4Fpu, HostWithoutFmaGetsTheSameBits) {
    if (!__builtin_cpu_supports("fma")) GTEST_SKIP() << "the host has no FMA";
    Numbers numbers;
    const auto vector = [&] { return Vector{numbers.any(), numbers.any(), numbers.any(), numbers.any()}; };
    for (int i = 0; i < 300'000; ++i) {
        const float a = numbers.any(), b = numbers.any(), c = numbers.addend(a, b);
        ASSERT_EQ(bits_of(exact_sums.fmac(a, b, c)), bits_of(fused_sums.fmac(a, b, c)))
            << std::hexfloat << a << " * " << b << " + " << c;
        const Vector x = vector(), y = vector();
        ASSERT_EQ(bits_of(exact_sums.fipr(x, y)), bits_of(fused_sums.fipr(x, y)));
        const Matrix matrix = {vector(), vector(), vector(), vector()};
        // ftrv() replaces the vector it is given, so each implementation needs its own copy of x.
        Vector exact = x, fused = x;
        exact_sums.ftrv(exact, matrix);
        fused_sums.ftrv(fused, matrix);
        for (int row = 0; row < 4; ++row) ASSERT_EQ(bits_of(exact[row]), bits_of(fused[row]));
    }
}

TEST(Sh4Fpu, InnerProductAndTransformationKeepTheirOrder) {
    Sh4Machine machine;
    auto& regs = machine.core.regs;
    std::mt19937 random(1);
    const auto fill = [&](auto& words) {
        // Sevenths between -1000 and about 1857 rarely fit a float exactly, so a different order
        // of additions shows up in the last bits.
        for (uint32_t& word : words) word = bits_of(static_cast<float>(random() % 20000) / 7 - 1000);
    };
    const auto sum = [](auto x, auto y) {
        // Element 1 is multiplied and rounded first; elements 0, 2 and 3 are then added in this
        // order, each with one rounding.
        return bits_of(std::fma(x(3), y(3), std::fma(x(2), y(2), std::fma(x(0), y(0), x(1) * y(1)))));
    };
    for (int i = 0; i < 1000; ++i) {
        fill(regs.fr);
        fill(regs.xf);
        auto expected = regs.fr;
        // Yields a function that reads element k of the vector starting at `first`. It refers to
        // `expected`, so it sees later changes.
        const auto fr = [&](int first) { return [&, first](int k) { return single(expected[first + k]); }; };
        expected[7] = sum(fr(4), fr(12));  // FIPR FV12,FV4
        // FTRV needs all four old elements for each row. Without the copy, row 1 would already
        // read the new FR4. The copy includes the FIPR result in FR7.
        const auto before = expected;
        for (int row = 0; row < 4; ++row) {  // FTRV XMTRX,FV4
            expected[4 + row] = sum([&](int k) { return single(before[4 + k]); },
                                    [&](int k) { return single(regs.xf[row + 4 * k]); });
        }
        machine.put(ram, {0xF7ED, 0xF5FD});
        regs.pc = ram;
        machine.core.run(2);
        // Compares the whole bank, so a write to any other register fails too.
        ASSERT_EQ(regs.fr, expected);
    }
}

// --- Sine and cosine

TEST(Sh4Fpu, SineTableIsTheProcessors) {
    const Sh4FscaTable& table = sh4_fsca_table();
    EXPECT_EQ(table[0].sine, 0.0f);
    EXPECT_EQ(table[0].cosine, 1.0f);
    EXPECT_EQ(table[0x4000].sine, 1.0f);

    // The table may only differ from std::sin() and std::cos() by one unit in the last place. `differences`
    // gets a number for each value that differs. The comment at `corrections` in fsca_table.cpp explains
    // these numbers.
    std::vector<uint32_t> differences;
    unsigned sines = 0, larger = 0;
    for (uint32_t i = 1; i < table.size(); ++i) {
        // The factor is a full turn divided by 65536, and the product is rounded to a float before
        // it becomes a double. An exact angle would give other differences.
        const double angle = static_cast<float>(i) * single(0x38C90FDB);
        for (const uint32_t cosine : {0, 1}) {
            const float value = cosine ? table[i].cosine : table[i].sine;
            const auto nearest = static_cast<float>(cosine ? std::cos(angle) : std::sin(angle));
            // As unsigned numbers, 1 means that the table's magnitude is one unit larger and ~0u
            // that it is one unit smaller, for negative values too.
            const uint32_t difference = bits_of(value) - bits_of(nearest);
            if (difference == 0) continue;
            ASSERT_TRUE(difference == 1 || difference == ~0u) << i;
            // The number holds the index, then a bit for cosine, then a bit for larger. 2893 = 2 *
            // (2 * 723 + 0) + 1 is the sine of entry 723, one unit larger.
            differences.push_back(2 * (2 * i + cosine) + (difference == 1));
            sines += !cosine;
            larger += difference == 1;
        }
    }
    // 890 sines leave 860 cosines, and 1134 larger values leave 616 smaller ones. Together with
    // the first 12 numbers and the last, these counts would reveal an altered table.
    EXPECT_EQ(differences.size(), 1750u);
    EXPECT_EQ(sines, 890u);
    EXPECT_EQ(larger, 1134u);
    const std::vector<uint32_t> first{2893, 4269, 4521, 5029, 5065, 5253, 5325, 5413, 5445, 5577, 5745, 6441};
    EXPECT_TRUE(std::equal(first.begin(), first.end(), differences.begin()));
    EXPECT_EQ(differences.back(), 260157u);
}

// --- Instructions

TEST(Sh4Fpu, SinglePrecision) {
    // FR2 is the target of most cases and FR5 the second operand. Results are bits because the NaN
    // cases depend on them: FADD and FMUL keep the NaN from FR2, FNEG only flips its sign, and
    // FSTS and FLDS carry 0x7F800001 over unchanged. FSCA uses the low 16 bits of FPUL: 0x14000
    // selects entry 0x4000, whose sine is 1.
    struct {
        const char* name;
        uint16_t word;  // uses FR2, FR5 and FPUL
        uint32_t fr2, fr5, fpul;
        uint32_t expected_fr2, expected_fpul;
    } const cases[] = {
        {"FADD", 0xF250, bits_of(1.5f), bits_of(2.25f), 0, bits_of(3.75f), 0},
        {"FADD keeps the first NaN", 0xF250, 0x7FC00001, 0xFFC00002, 0, 0x7FC00001, 0},
        {"FMUL keeps the first NaN", 0xF252, 0x7FC00001, 0xFFC00002, 0, 0x7FC00001, 0},
        {"FSUB", 0xF251, bits_of(1.0f), bits_of(2.25f), 0, bits_of(-1.25f), 0},
        {"FDIV by 0", 0xF253, bits_of(-1.0f), 0, 0, 0xFF800000, 0},
        {"FSQRT", 0xF26D, bits_of(2.25f), 0, 0, bits_of(1.5f), 0},
        {"FSQRT of -1", 0xF26D, bits_of(-1.0f), 0, 0, 0xFFC00000, 0},
        {"FSRRA", 0xF27D, bits_of(4.0f), 0, 0, bits_of(0.5f), 0},
        {"FSRRA of -4", 0xF27D, bits_of(-4.0f), 0, 0, bits_of(-4.0f), 0},
        {"FSRRA of 0", 0xF27D, 0, 0, 0, 0x7F800000, 0},
        {"FNEG", 0xF24D, 0x7FC00001, 0, 0, 0xFFC00001, 0},
        {"FABS", 0xF25D, 0x80000000, 0, 0, 0, 0},
        {"FLDI0", 0xF28D, 1, 0, 0, 0, 0},
        {"FLDI1", 0xF29D, 1, 0, 0, 0x3F800000, 0},
        {"FSTS", 0xF20D, 1, 0, 0x7F800001, 0x7F800001, 0x7F800001},
        {"FLDS", 0xF21D, 0x7F800001, 0, 0, 0x7F800001, 0x7F800001},
        {"FLOAT", 0xF22D, 0, 0, 0xFFFFFFFE, bits_of(-2.0f), 0xFFFFFFFE},
        {"FTRC of -1.5", 0xF23D, bits_of(-1.5f), 0, 0, bits_of(-1.5f), 0xFFFFFFFF},
        {"FTRC of 3e9", 0xF23D, bits_of(3e9f), 0, 0, bits_of(3e9f), 0x80000000},
        {"FTRC of NaN", 0xF23D, 0x7FC00000, 0, 0, 0x7FC00000, 0x80000000},
        {"FSCA", 0xF2FD, 7, 7, 0x14000, bits_of(1.0f), 0x14000},
        {"FMOV", 0xF25C, 7, 8, 0, 8, 0},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        Sh4Machine machine;
        auto& regs = machine.core.regs;
        machine.put(ram, {c.word});
        regs.fr[2] = c.fr2;
        regs.fr[5] = c.fr5;
        regs.fpul = c.fpul;
        machine.core.run(1);
        EXPECT_EQ(regs.fr[2], c.expected_fr2);
        // No case may touch the source register.
        EXPECT_EQ(regs.fr[5], c.fr5);
        EXPECT_EQ(regs.fpul, c.expected_fpul);
    }
}

TEST(Sh4Fpu, DoublePrecisionTakesPairs) {
    // The term 0x1p-40 is lost in single precision, so a case that ignored the PR bit would fail.
    // With odd register numbers the lowest bit is dropped: 0xF350 names FR3 and FR5 but works on
    // DR2 and DR4. FCNVSD and FCNVDS pass the single value through FPUL, and the four last cases
    // must leave everything as it was.
    struct {
        const char* name;
        uint16_t word;
        double dr2, dr4;
        uint32_t fpul;
        double expected_dr2;
        uint32_t expected_fpul;
    } constexpr cases[] = {
        {"FADD", 0xF240, 1.5, 0x1p-40, 0, 1.5 + 0x1p-40, 0},
        {"FADD with odd numbers", 0xF350, 1.5, 0x1p-40, 0, 1.5 + 0x1p-40, 0},
        {"FSUB", 0xF241, 1.5, 0x1p-40, 0, 1.5 - 0x1p-40, 0},
        {"FMUL", 0xF242, 1.1, 1.1, 0, 1.1 * 1.1, 0},
        {"FDIV", 0xF243, 1, 3, 0, 1.0 / 3, 0},
        {"FSQRT", 0xF26D, 2, 0, 0, 1.4142135623730951, 0},
        {"FLOAT", 0xF22D, 0, 0, 0x7FFFFFFF, 2147483647, 0x7FFFFFFF},
        {"FTRC", 0xF23D, -2147483648.5, 0, 0, -2147483648.5, 0x80000000},
        {"FTRC above the largest", 0xF23D, 2147483648, 0, 0, 2147483648, 0x80000000},
        {"FNEG", 0xF24D, 1.1, 0, 0, -1.1, 0},
        {"FCNVSD", 0xF2AD, 0, 0, 0x3FC00000, 1.5, 0x3FC00000},
        {"FCNVDS", 0xF2BD, 1.5 + 0x1p-40, 0, 0, 1.5 + 0x1p-40, 0x3FC00000},
        {"FSRRA does nothing", 0xF27D, 4, 0, 0, 4, 0},
        {"FSCA does nothing", 0xF2FD, 4, 0, 0, 4, 0},
        {"FIPR does nothing", 0xF0ED, 4, 0, 0, 4, 0},
        {"FTRV does nothing", 0xF1FD, 4, 0, 0, 4, 0},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        Sh4Machine machine;
        auto& regs = machine.core.regs;
        const auto put = [&](unsigned n, double value) {
            const auto bits = std::bit_cast<uint64_t>(value);
            // The even register holds the upper half of a double, with the sign and exponent.
            regs.fr[n] = static_cast<uint32_t>(bits >> 32);
            regs.fr[n + 1] = static_cast<uint32_t>(bits);
        };
        machine.put(ram, {c.word});
        // Must be set before run(), as the same words mean single precision without it.
        regs.fpscr = fpscr_pr;
        put(2, c.dr2);
        put(4, c.dr4);
        regs.fpul = c.fpul;
        machine.core.run(1);
        EXPECT_EQ(std::bit_cast<double>(uint64_t{regs.fr[2]} << 32 | regs.fr[3]), c.expected_dr2);
        EXPECT_EQ(regs.fpul, c.expected_fpul);
    }
}

TEST(Sh4Fpu, Comparisons) {
    // 0xF124 tests for equality and 0xF125 for FR1 > FR2. Zeros of either sign are equal, and a
    // NaN makes both comparisons false, even against itself.
    struct {
        uint16_t word;  // compares FR1 with FR2
        float n, m;
        uint32_t t;
    } constexpr cases[] = {
        {0xF124, 1, 1, 1}, {0xF124, 0.0f, -0.0f, 1}, {0xF124, NAN, NAN, 0}, {0xF125, 2, 1, 1},
        {0xF125, 1, 1, 0}, {0xF125, 1, 2, 0},        {0xF125, NAN, 0, 0},   {0xF125, 0, NAN, 0},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << std::hex << c.word << " " << c.n << " " << c.m);
        Sh4Machine machine;
        machine.put(ram, {c.word});
        machine.core.regs.fr[1] = bits_of(c.n);
        machine.core.regs.fr[2] = bits_of(c.m);
        // Starts with the opposite of the expected result, so an instruction that leaves T alone
        // fails.
        machine.core.regs.t = !c.t;
        machine.core.run(1);
        EXPECT_EQ(machine.core.regs.t, c.t);
    }
}

TEST(Sh4Fpu, PairsMoveBetweenBanksAndMemory) {
    Sh4Machine machine;
    auto& regs = machine.core.regs;
    // FMOV DR2,XD4  FMOV XD4,@-R1  FMOV @R1+,DR6  FMOV @(R0,R2),XD0
    machine.put(ram, {0xF52C, 0xF15B, 0xF619, 0xF126});
    // With SZ set, an FMOV moves two registers, and an odd register number selects a pair in the
    // other bank: 5 stands for XD4.
    regs.fpscr = fpscr_sz;
    regs.fr[2] = 0x11111111;
    regs.fr[3] = 0x22222222;
    regs.r[0] = 0x1000;
    regs.r[1] = data + 0x10;
    // R0 + R2 = ram + 0x1008, which is data + 8, where the second instruction stores the pair.
    regs.r[2] = ram + 8;
    machine.core.run(1);
    EXPECT_EQ(regs.xf[4], 0x11111111u);
    EXPECT_EQ(regs.xf[5], 0x22222222u);
    machine.core.run(1);
    // The address goes down by 8, the size of a pair, before the store; the load then raises it
    // again.
    EXPECT_EQ(regs.r[1], data + 8);
    EXPECT_EQ(machine.word(data + 8), 0x11111111u) << "the even register comes first";
    EXPECT_EQ(machine.word(data + 12), 0x22222222u);
    machine.core.run(2);
    EXPECT_EQ(regs.r[1], data + 0x10);
    EXPECT_EQ(regs.fr[6], 0x11111111u);
    EXPECT_EQ(regs.fr[7], 0x22222222u);
    EXPECT_EQ(regs.xf[0], 0x11111111u);
    EXPECT_EQ(regs.xf[1], 0x22222222u);
}

TEST(Sh4Fpu, FpscrExchangesTheBanks) {
    Sh4Machine machine;
    auto& regs = machine.core.regs;
    // LDS R1,FPSCR  FRCHG  LDS.L @R2+,FPSCR  STS FPSCR,R3  FSCHG
    machine.put(ram, {0x416A, 0xFBFD, 0x4266, 0x036A, 0xF3FD});
    // In memory order these halfwords form 0xFFC7FFFF. Its FR, SZ and PR bits are clear, so
    // loading it leaves the banks in place and lets FSCHG set SZ without PR.
    machine.put(data, {0xFFFF, 0xFFC7});
    regs.r[1] = fpscr_fr | 1;
    regs.r[2] = data;
    regs.fr[3] = 1;
    regs.xf[3] = 2;
    regs.fpscr = 1;
    machine.core.run(1);
    // regs.fr is the bank that instructions currently see: setting the FR bit exchanges the
    // contents of fr and xf, and FRCHG exchanges them back.
    EXPECT_EQ(regs.fr[3], 2u);
    machine.core.run(1);
    EXPECT_EQ(regs.fr[3], 1u);
    EXPECT_EQ(regs.fpscr, 1u);
    machine.core.run(2);
    // Only the low 22 bits of the register are kept, so the top bits of 0xFFC7FFFF are gone.
    EXPECT_EQ(regs.r[3], 0x0007FFFFu);
    EXPECT_EQ(regs.r[2], data + 4);
    EXPECT_EQ(regs.fr[3], 1u);
    machine.core.run(1);
    // FSCHG has flipped SZ, which is 0x00100000.
    EXPECT_EQ(regs.fpscr, 0x0017FFFFu);
}

TEST(Sh4Fpu, WhatEndsAProgram) {
    // Each word has to end the program with its message. FIPR does nothing in double precision,
    // but the check for a disabled FPU comes first. FSCHG starts with PR set and would add SZ, a
    // combination that is refused.
    struct {
        uint16_t word;
        uint32_t sr, fpscr;
        const char* message;
    } constexpr cases[] = {
        {0x415A, sr_fd, 0, "FPU instruction with the FPU disabled (0C000000)"},  // LDS R1,FPUL
        {0xF16D, sr_fd, 0, "FPU instruction with the FPU disabled"},             // FSQRT
        {0xF0ED, sr_fd, fpscr_pr, "FPU instruction with the FPU disabled"},      // FIPR
        {0xF18D, 0, fpscr_pr, "FLDI0 in double precision"},
        {0xF19D, 0, fpscr_pr, "FLDI1 in double precision"},
        {0xF12E, 0, fpscr_pr, "FMAC in double precision"},
        {0xF3FD, 0, fpscr_pr, "FPSCR with SZ and PR both set (00180000)"},  // FSCHG
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.message);
        Sh4Machine machine;
        machine.put(ram, {c.word});
        // Adds the bit to the status that the machine starts with, so the core stays in its usual
        // mode.
        machine.core.regs.sr |= c.sr;
        machine.core.regs.fpscr = c.fpscr;
        EXPECT_NE(fatal_text_of([&] { machine.core.run(1); }).find(c.message), std::string::npos);
    }
    Sh4Machine machine;
    machine.put(ram, {0xF120});
    machine.core.regs.sr |= sr_fd;
    machine.core.run(1);  // FADD does not check whether the FPU is enabled
}

}  // namespace
}  // namespace ivra
