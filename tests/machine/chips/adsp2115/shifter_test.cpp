/*
 * Checks the shifter against ordinary 64-bit arithmetic: shifts by a count in the word or in se,
 * the search for exponents, and normalizing with them. The exponent functions leave their result
 * in se, where the following norm instruction finds it, so their order matters. The tests then
 * shift sr back by the exponent and expect the original value. The exponent of a block is kept in
 * sb instead and grows over several words.
 */
#include <gtest/gtest.h>

#include <bit>
#include <random>

#include "machine/chips/adsp2115/adsp2115_machine.h"

namespace ivra {
namespace {

using namespace adsp2115;

// The values are even because bit 0 of the function says whether the result is combined with sr by
// or.
enum Shift : unsigned { LshiftHi = 0, LshiftLo = 2, AshiftHi = 4, AshiftLo = 6, NormHi = 8, NormLo = 10 };
enum Exponent : unsigned { ExpHi = 12, ExpHix, ExpLo, Expadj };
constexpr unsigned or_sr = 1;
constexpr unsigned from_si = 0, from_ar = 2;

// The low 0xF is the condition code that always holds.
constexpr uint32_t by_se(unsigned function, unsigned source = from_si) {
    return 0x0E000F | function << 11 | source << 8;
}
// The source bits stay 0 here, so the shift takes its word from si.
constexpr uint32_t by(int count, unsigned function) {
    return 0x0F0000 | function << 11 | static_cast<uint8_t>(count);
}

// Returns the low 32 bits of `value` * 2^`count`, rounded down.
uint32_t scaled(int64_t value, int count) {
    // Such a shift leaves nothing in the low 32 bits. Returning early, and limiting right shifts
    // to 63, also avoids counts that C++ does not define for 64 bits.
    if (count >= 32) return 0;
    return static_cast<uint32_t>(count >= 0 ? value << count : value >> std::min(-count, 63));
}

TEST(Adsp2115Shifter, ScalesByEveryCount) {
    for (const uint16_t value : {0x0001, 0x7FFF, 0x8000, 0xC001, 0xFFFF, 0x0000})
        for (int count = -128; count < 128; ++count) {
            SCOPED_TRACE(testing::Message() << std::hex << value << std::dec << " by " << count);
            // The hi forms take the word as the upper half of 32 bits and the lo forms as the
            // lower half. By -1, 0x8000 gives 0x40000000 with lshift (hi), but 0xC0000000 with
            // ashift (hi).
            const int64_t high = int64_t{value} << 16, low = value;
            const int64_t signed_low = static_cast<int16_t>(value), signed_high = signed_low * 0x10000;
            for (const auto& [function, result] : {std::pair{LshiftHi, scaled(high, count)},
                                                   {LshiftLo, scaled(low, count)},
                                                   {AshiftHi, scaled(signed_high, count)},
                                                   {AshiftLo, scaled(signed_low, count)},
                                                   {NormLo, scaled(low, -count)}}) {
                Adsp2115Machine machine;
                machine.r(reg_si) = value;
                machine.core.regs.bank.set_sr(0x12345678);
                machine.execute(by(count, function | or_sr));
                EXPECT_EQ(machine.core.regs.bank.sr(), result | 0x12345678) << function;
                machine.r(reg_se) = static_cast<uint16_t>(count);
                // Without or_sr the old sr must vanish, so the expected value is the bare result.
                machine.execute(by_se(function));
                EXPECT_EQ(machine.core.regs.bank.sr(), result) << function;
            }
        }
}

// In a normalised number, the two highest bits are different.
bool is_normalized(uint32_t value) {
    // 0x40000000 and 0x80000000 pass, 0xC0000000 does not. Zero can never pass, so the tests allow
    // for it separately.
    return value >> 31 != (value >> 30 & 1);
}

TEST(Adsp2115Shifter, NormalizesWordsByTheirExponents) {
    for (int original = -0x8000; original < 0x8000; ++original) {
        Adsp2115Machine machine;
        machine.r(reg_si) = static_cast<uint16_t>(original);
        machine.execute(by_se(ExpHi));
        machine.execute(by_se(NormHi));
        const uint32_t sr = machine.core.regs.bank.sr();
        const auto exponent = static_cast<int16_t>(machine.r(reg_se));
        ASSERT_TRUE(is_normalized(sr) || original == 0) << original;
        // For 1 the exponent is -14: sr becomes 0x40000000, and shifting it back by 14 gives
        // 0x10000.
        ASSERT_EQ(static_cast<int32_t>(sr) >> -exponent, original * 0x10000) << original;
    }
}

TEST(Adsp2115Shifter, NormalizesPairsOfWords) {
    std::mt19937 random(1);
    for (int turn = 0; turn < 5000; ++turn) {
        // The random right shift yields numbers of every size, including those whose high word
        // holds nothing but sign bits.
        const auto original = static_cast<int32_t>(random()) >> random() % 32;
        Adsp2115Machine machine;
        machine.r(reg_si) = static_cast<uint16_t>(original >> 16);
        machine.r(reg_ar) = static_cast<uint16_t>(original);
        machine.execute(by_se(ExpHi));
        // The high word has to be examined first, because the low word counts only if the high one
        // is all sign. For 1, the exponent goes from -15 to -30.
        machine.execute(by_se(ExpLo, from_ar));
        machine.execute(by_se(NormHi));
        machine.execute(by_se(NormLo | or_sr, from_ar));
        const uint32_t sr = machine.core.regs.bank.sr();
        const auto exponent = static_cast<int16_t>(machine.r(reg_se));
        EXPECT_TRUE(is_normalized(sr) || original == 0) << original;
        EXPECT_EQ(static_cast<int32_t>(sr) >> -exponent, original);
    }
}

TEST(Adsp2115Shifter, NormalizesSumsThatOverflowed) {
    std::mt19937 random(1);
    for (int turn = 0; turn < 5000; ++turn) {
        const auto x = static_cast<int16_t>(random()), y = static_cast<int16_t>(random());
        Adsp2115Machine machine;
        machine.r(reg_ax0) = static_cast<uint16_t>(x);
        machine.r(reg_ay0) = static_cast<uint16_t>(y);
        machine.execute(0x22600F);  // ar = ax0 + ay0
        // This form heeds the overflow flag of the addition. 0x4000 + 0x4000 overflows, so the
        // exponent is 1, and norm shifts right by one with the carry as the new top bit.
        machine.execute(by_se(ExpHix, from_ar));
        machine.execute(by_se(NormHi, from_ar));
        const auto sr = static_cast<int32_t>(machine.core.regs.bank.sr());
        const auto exponent = static_cast<int16_t>(machine.r(reg_se));
        // The exponent may be 1, and doubling sr first keeps the shift count from being negative.
        EXPECT_EQ(int64_t{sr} * 2 >> (1 - exponent), (x + y) * int64_t{0x10000}) << x << " + " << y;
    }
}

TEST(Adsp2115Shifter, FindsTheLargestExponentOfABlock) {
    Adsp2115Machine machine;
    // This is below every exponent of a word, as the smallest is -15. The same machine serves all
    // values, so sb only rises: 0x00FF has -7 and leaves the -6 in place.
    machine.core.regs.bank.sb = -16;
    for (const auto& [value, largest] : {std::pair{0x0000, -15},
                                         {0x0003, -13},
                                         {0xFFFF, -13},
                                         {0xFE00, -6},
                                         {0x00FF, -6},
                                         {0x8000, 0},
                                         {0x4000, 0}}) {
        machine.r(reg_si) = static_cast<uint16_t>(value);
        machine.execute(by_se(Expadj));
        EXPECT_EQ(machine.core.regs.bank.sb, largest) << std::hex << value;
    }
}

TEST(Adsp2115Shifter, FindsNoExponentsByACount) {
    Adsp2115Machine machine;
    machine.r(reg_si) = 1;
    const Adsp2115Bank before = machine.core.regs.bank;
    // With a count in the word, these functions do nothing, and the whole bank, including se and
    // sb, must stay unchanged.
    for (const unsigned function : {ExpHi, ExpHix, ExpLo, Expadj}) machine.execute(by(3, function));
    EXPECT_EQ(machine.core.regs.bank, before);
}

}  // namespace
}  // namespace ivra
