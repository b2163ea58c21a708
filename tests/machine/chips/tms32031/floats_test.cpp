// Compares arithmetic with exact 128-bit integers, and conversions with floats on this computer.
#include "machine/chips/tms32031/floats.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <limits>
#include <random>

namespace ivra {

namespace {

using namespace tms32031;
using Wide = __int128;

constexpr uint32_t others = flag_c | status_repeat | 0x80000000;  // bits that no operation here changes

// Equality covers the status too, so a wrong flag fails a test even if the number is right.
struct Outcome {
    TmsFloat value;
    uint32_t status;
    bool operator==(const Outcome&) const = default;
};
std::ostream& operator<<(std::ostream& stream, const Outcome& outcome) {
    return stream << std::hex << outcome.value.mantissa << " * 2^" << std::dec << outcome.value.exponent
                  << ", status " << std::hex << outcome.status;
}

// The number significand * 2^(exponent - 31) and its flags, computed bit by bit.
Outcome exactly(Wide significand, int exponent) {
    // Stands for 1.0, because a significand has 31 bits after the point.
    constexpr Wide one = Wide{1} << 31;
    if (significand == 0) return {{0, -128}, others | flag_z | flag_uf | flag_luf};
    // The shift rounds down, for negative numbers too.
    for (; significand >= 2 * one || significand < -2 * one; ++exponent) significand >>= 1;
    // A negative significand must end up in [-2, -1), so -1.0 is not normalized yet: -2^31 with
    // exponent 0 becomes -2^32 with exponent -1, which is stored as the mantissa 0x80000000.
    for (; significand < one && significand >= -one; --exponent) significand *= 2;
    const bool negative = significand < 0;
    // The range is checked only now, because normalizing has changed the exponent.
    if (exponent < -127) return {{0, -128}, others | flag_z | flag_uf | flag_luf};
    if (exponent > 127)
        return {{negative ? 0x80000000 : 0x7FFFFFFF, 127},
                others | flag_v | flag_lv | (negative ? flag_n : 0)};
    // The leading bit is implied and not stored. For 1.5 the significand is 0xC0000000, which
    // leaves 0x40000000. A negative number is stored as its distance from -2.
    const auto fraction = static_cast<uint32_t>(significand + (negative ? 2 * one : -one));
    return {{negative << 31 | fraction, exponent}, others | (negative ? flag_n : 0)};
}

// Puts back the implied bit that exactly() removes: the mantissa 0x40000000 gives 0xC0000000, and
// 0x80000000 gives -2^32. The exponent -128 needs separate tests, because the mantissa doesn't
// count there.
Wide exact_significand(TmsFloat a) {
    const Wide fraction = a.mantissa & 0x7FFFFFFF;
    return a.mantissa >> 31 ? fraction - (Wide{2} << 31) : fraction + (Wide{1} << 31);
}

// Takes a quarter of the mantissas and an eighth of the exponents from the edges, to reach
// overflow, underflow and carries often. The other exponents are within -40 to 39, so that many
// pairs overlap when they are added. The exponent is never -128.
TmsFloat some_number(std::mt19937& random) {
    constexpr uint32_t mantissas[] = {0,          1,          0x7FFFFFFF, 0x7FFFFF80,
                                      0x80000000, 0x80000001, 0xFFFFFF7F, 0xFFFFFFFF};
    constexpr int exponents[] = {-127, -126, 126, 127};
    const uint32_t mantissa = random() % 4 ? random() : mantissas[random() % std::size(mantissas)];
    return {mantissa, random() % 8 ? static_cast<int>(random() % 80) - 40 : exponents[random() % 4]};
}

// Starts with the bits in `others` set and the arithmetic flags clear. An operation that touches
// one of those bits then differs from exactly(), which expects them all.
template <class Operation, class... Operands>
Outcome outcome(Operation operation, Operands... operands) {
    uint32_t status = others;
    const TmsFloat value = operation(status, operands...);
    return {value, status};
}

constexpr int rounds = 300'000;

// The operand with the smaller exponent is shifted right to match the other operand, and loses its lowest
// bits.
TEST(Tms32031Floats, SumsAndDifferences) {
    std::mt19937 random(1);
    for (int round = 0; round < rounds; ++round) {
        const TmsFloat a = some_number(random), b = some_number(random);
        const int exponent = std::max(a.exponent, b.exponent);
        // With a gap of 32 or more, the smaller operand is shifted out completely and must not
        // change the result, not even by rounding.
        if (a.exponent - b.exponent >= 32) {
            ASSERT_EQ(outcome(addf, a, b), exactly(exact_significand(a), a.exponent));
            ASSERT_EQ(outcome(subf, a, b), exactly(exact_significand(a), a.exponent));
        } else if (b.exponent - a.exponent >= 32) {
            ASSERT_EQ(outcome(addf, a, b), exactly(exact_significand(b), b.exponent));
            ASSERT_EQ(outcome(subf, a, b), exactly(-exact_significand(b), b.exponent));
        } else {
            // One of the two shifts is by zero. The other rounds down, so a negative operand loses
            // its bits towards minus infinity.
            const Wide x = exact_significand(a) >> (exponent - a.exponent);
            const Wide y = exact_significand(b) >> (exponent - b.exponent);
            ASSERT_EQ(outcome(addf, a, b), exactly(x + y, exponent)) << a.exponent << " " << b.exponent;
            ASSERT_EQ(outcome(subf, a, b), exactly(x - y, exponent)) << a.exponent << " " << b.exponent;
        }
    }
}

TEST(Tms32031Floats, ProductsOf24Bits) {
    std::mt19937 random(2);
    for (int round = 0; round < rounds; ++round) {
        const TmsFloat a = some_number(random), b = some_number(random);
        const TmsFloat a24{a.mantissa & 0xFFFFFF00, a.exponent}, b24{b.mantissa & 0xFFFFFF00, b.exponent};
        // Both significands are scaled by 2^31, so the product is scaled by 2^62 and the exponent
        // drops by 31. For 1.0 * 1.0, exactly() gets 2^62 with exponent -31 and shifts it back to
        // 2^31 with exponent 0.
        ASSERT_EQ(outcome(mpyf, a, b),
                  exactly(exact_significand(a24) * exact_significand(b24), a.exponent + b.exponent - 31));
    }
}

TEST(Tms32031Floats, OtherFormsOfANumber) {
    std::mt19937 random(3);
    for (int round = 0; round < rounds; ++round) {
        const TmsFloat a = some_number(random);
        const Wide significand = exact_significand(a);
        ASSERT_EQ(outcome(ldf, a), exactly(significand, a.exponent));
        ASSERT_EQ(outcome(absf, a), exactly(significand < 0 ? -significand : significand, a.exponent));
        // Leaves out 2^-127, whose negative needs the exponent -128. exactly() would call that an
        // underflow, but NEGF returns it, as the test for zero shows.
        if (a.mantissa != 0 || a.exponent > -127) {
            ASSERT_EQ(outcome(negf, a), exactly(-significand, a.exponent));
        }
        // NORM takes the mantissa as a signed number without an implied bit. A mantissa of 0 gives
        // a zero without underflow flags, unlike exactly(), and is tested below.
        if (a.mantissa != 0) {
            ASSERT_EQ(outcome(norm, a), exactly(static_cast<int32_t>(a.mantissa), a.exponent));
        }

        // Adds half of the lowest bit that is kept, then clears the eight bits below it.
        Outcome rounded = exactly((significand + 0x80) >> 8 << 8, a.exponent);
        // This matters after an overflow, where exactly() returns 0x7FFFFFFF but RND keeps only 24
        // bits.
        rounded.value.mantissa &= 0xFFFFFF00;
        // Rounding can underflow: 0xFFFFFFFF with exponent -127 rounds to -2^-127. RND is expected
        // to report that without Z.
        rounded.status &= ~flag_z;
        ASSERT_EQ(outcome(rnd, a), rounded) << a.mantissa;

        // The second shift makes short integers as likely as long ones.
        const uint32_t integer = random() >> random() % 32;
        if (integer != 0) {
            ASSERT_EQ(outcome(float_, integer), exactly(static_cast<int32_t>(integer), 31));
        }
        uint32_t status = 0;
        // FIX rounds down, so -2.5 becomes -3. A double holds the significand of at most 33 bits
        // exactly.
        const double floor = std::floor(std::ldexp(static_cast<double>(significand), a.exponent - 31));
        const double limited = std::clamp(floor, -0x1p31, 0x1p31 - 1);
        ASSERT_EQ(static_cast<int32_t>(fix(status, a)), limited);
        ASSERT_EQ(status, (limited != floor ? flag_v | flag_lv : 0) | (limited < 0 ? flag_n : 0) |
                              (limited == 0 ? flag_z : 0));
    }
}

// A number with the exponent -128 is zero, whatever its mantissa. NORM and RND report an underflow for such a
// number; the other instructions do not.
TEST(Tms32031Floats, Zero) {
    constexpr uint32_t quiet = others | flag_z, lost = quiet | flag_uf | flag_luf;
    constexpr TmsFloat one{0, 0}, odd_zero{0xC0000000, -128}, tiny{0, -127};
    EXPECT_EQ(outcome(addf, one, odd_zero), (Outcome{one, others}));
    EXPECT_EQ(outcome(addf, odd_zero, one), (Outcome{one, others}));
    // Zero takes part as 1.0 * 2^-128. Here the gap is 32, so its implied bit is shifted out and
    // the result is exact.
    EXPECT_EQ(outcome(subf, zero, TmsFloat{0, -96}), (Outcome{{0x80000000, -97}, others | flag_n}));
    // With a gap of 31, the implied bit of zero survives as 1. The result is 1 - 2^31, normalized
    // to 2 - 2^32 with exponent -98, hence the 2 in the mantissa.
    EXPECT_EQ(outcome(subf, zero, TmsFloat{0, -97}), (Outcome{{0x80000002, -98}, others | flag_n}));
    EXPECT_EQ(outcome(mpyf, odd_zero, one), (Outcome{zero, quiet}));
    EXPECT_EQ(outcome(negf, odd_zero), (Outcome{zero, quiet}));
    EXPECT_EQ(outcome(negf, tiny), (Outcome{{0x80000000, -128}, quiet | flag_n}));
    EXPECT_EQ(outcome(absf, odd_zero), (Outcome{zero, quiet}));
    EXPECT_EQ(outcome(norm, odd_zero), (Outcome{zero, lost}));
    EXPECT_EQ(outcome(norm, one), (Outcome{zero, quiet}));
    EXPECT_EQ(outcome(rnd, odd_zero), (Outcome{odd_zero, (lost & ~flag_z) | flag_n}));
    EXPECT_EQ(outcome(float_, 0u), (Outcome{zero, quiet}));
    EXPECT_EQ(outcome(lde, one, odd_zero), (Outcome{zero, others}));
    uint32_t status = 0;
    EXPECT_EQ(fix(status, odd_zero), 0u);
    EXPECT_EQ(status, flag_z);
}

// --- Conversions

TEST(Tms32031Floats, WordsOfMemoryAsIeeeAndBack) {
    // The counter has 64 bits because one of 32 bits would wrap around and never reach the limit.
    for (uint64_t word = 0; word < 1ull << 32; word += 997) {
        const auto bits = static_cast<uint32_t>(word);
        const int exponent = static_cast<int8_t>(bits >> 24);
        const double fraction = (bits & 0x7FFFFF) * 0x1p-23;
        // For example, 0x02400000 has exponent 2 and fraction 0.5, which is 1.5 * 4 = 6.
        const double value = std::ldexp(bits & 0x800000 ? fraction - 2 : fraction + 1, exponent);
        if (exponent == -127) continue;  // these are too small for a normal float
        ASSERT_EQ(tms_to_ieee(bits), exponent == -128 ? 0.0f : static_cast<float>(value)) << bits;
        // Words with the exponent -128 all become 0.0, so they can't be recovered.
        if (exponent > -127) {
            ASSERT_EQ(ieee_to_tms(tms_to_ieee(bits)), bits);
        }
    }
}

TEST(Tms32031Floats, WhatMemoryCannotHold) {
    constexpr float infinity = std::numeric_limits<float>::infinity();
    struct Case {
        float value;
        uint32_t word;
    };
    // Infinities become the largest number of their sign. Magnitudes below 2^-127 become zero, and
    // so does -0.0.
    for (const Case& c : {Case{0.0f, 0x80000000},
                          {-0.0f, 0x80000000},
                          {-1.0f, 0xFF800000},
                          {1.0f, 0},
                          {0x1p-127f, 0x81000000},
                          {0x1p-128f, 0x80000000},
                          {-0x1p-128f, 0x80000000},
                          {-0x1p-149f, 0x80000000},
                          {infinity, 0x7F7FFFFF},
                          {-infinity, 0x7F800000},
                          {-0x1.fffffep127f, 0x7F800001}})
        EXPECT_EQ(ieee_to_tms(c.value), c.word) << c.value;
}

}  // namespace
}  // namespace ivra
