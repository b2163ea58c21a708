/*
 * Checks SoftFloat against the floating-point unit of the computer that runs the tests, bit for
 * bit and flag for flag, and then checks quick_floats against SoftFloat. Numbers supplies random
 * operands, ask_host() calculates under the wanted rounding mode, and both sides are compared as
 * an Answer. The loop counter selects types, modes and operations by division and remainder, so
 * that their combinations take turns. Operands that are NaNs are left out of comparisons with the
 * host. A table at the end covers settings and NaN results for which the host is no guide.
 */
#include "machine/chips/c82/soft_float.h"

#include <gtest/gtest.h>

#include <cfenv>
#include <cmath>
#include <random>

#include "machine/chips/c82/quick_floats.h"

namespace ivra {
namespace {

using Type = SoftFloat::Type;
using Operand = SoftFloat::Operand;
constexpr Type types[] = {SoftFloat::Single, SoftFloat::Double};

// Random floats, including NaNs. Many have very small or very large exponents, or short fractions.
class Numbers {
public:
    Operand next(Type type) {
        const unsigned fraction_bits = type == SoftFloat::Single ? 23 : 52;
        const uint64_t largest = type == SoftFloat::Single ? 255 : 2047;
        // An exponent of 0 gives zeros and denormals, the largest gives infinities and NaNs. The
        // last two entries stay near 1.0, from 95 to 158 for singles (2^-32 to 2^31), so that two
        // operands are often close enough to affect each other in a sum.
        const uint64_t exponents[] = {0,
                                      0,
                                      1,
                                      2,
                                      largest - 2,
                                      largest - 1,
                                      largest,
                                      random_() % (largest + 1),
                                      largest / 2 + random_() % 64 - 32,
                                      largest / 2 + random_() % 64 - 32};
        const uint64_t exponent = exponents[random_() % std::size(exponents)];
        uint64_t fraction = random_() & ((uint64_t{1} << fraction_bits) - 1);
        // Clears the low bits of every third fraction or so. A shift by fraction_bits clears them
        // all, which makes true zeros and infinities common. Random bits alone would give a single
        // such a fraction only once in about 8 million.
        if (random_() % 3 == 0) fraction &= ~uint64_t{0} << (random_() % (fraction_bits + 1));
        return {
            (random_() % 2 << (type == SoftFloat::Single ? 8 : 11) | exponent) << fraction_bits | fraction,
            type};
    }
    uint32_t next_whole() { return static_cast<uint32_t>(random_() >> random_() % 32); }

private:
    // The fixed seed gives each test the same numbers in every run, so a failure can be repeated.
    std::mt19937_64 random_{82};
};

// --- The same calculations on this computer, for comparison. The variables are volatile, so that the
// compiler can't move an operation past a change of the rounding mode.

struct Answer {
    uint64_t bits;
    uint32_t flags;
    bool operator==(const Answer&) const = default;
};

// The function must do its calculation when it is called, not before, because the rounding mode
// and the cleared flags only apply in here.
template <class Function>
Answer ask_host(SoftFloat::Rounding rounding, Type result, Function function) {
    // Indexed by rounding, so the order must match the values of SoftFloat::Rounding.
    constexpr int modes[] = {FE_TONEAREST, FE_TOWARDZERO, FE_UPWARD, FE_DOWNWARD};
    std::fesetround(modes[rounding]);
    std::feclearexcept(FE_ALL_EXCEPT);
    volatile float single = 0;
    volatile double number = 0;
    if (result == SoftFloat::Single)
        single = static_cast<float>(function());
    else
        number = function();
    const int raised = std::fetestexcept(FE_ALL_EXCEPT);
    // The rest of the program, including the next calls of quick_floats, expects the usual mode.
    std::fesetround(FE_TONEAREST);
    uint32_t flags = 0;
    constexpr int exceptions[] = {FE_INEXACT, FE_UNDERFLOW, FE_OVERFLOW, FE_DIVBYZERO, FE_INVALID};
    // The position in the list becomes the number of the flag bit, which must agree with
    // SoftFloat's flags. Overflow with an inexact result gives 4 | 1 = 5.
    for (unsigned i = 0; i < 5; ++i) flags |= uint32_t{(raised & exceptions[i]) != 0} << i;
    if (result == SoftFloat::Single) return {std::bit_cast<uint32_t>(static_cast<float>(single)), flags};
    return {std::bit_cast<uint64_t>(static_cast<double>(number)), flags};
}

// Only packs up the operation, so that ask_host() can run it after setting the mode. With T =
// float, the result is rounded once, as a single. The numbers of the operations must match those
// in calculate().
template <class T>
auto operation_on_host(unsigned operation, T first, T second) {
    return [=]() -> T {
        volatile T x = first, y = second;
        switch (operation) {
            case 0: return x + y;
            case 1: return x - y;
            case 2: return x * y;
            case 3: return x / y;
            default: return std::sqrt(x);
        }
    };
}

// Takes a new unit each time, so the flags come from this operation alone.
Answer calculate(unsigned operation, SoftFloat::Rounding rounding, Operand x, Operand y, Type type) {
    SoftFloat unit{.rounding = rounding};
    const uint64_t bits = operation == 0   ? unit.add(x, y, type)
                          : operation == 1 ? unit.subtract(x, y, type)
                          : operation == 2 ? unit.multiply(x, y, type)
                          : operation == 3 ? unit.divide(x, y, type)
                                           : unit.square_root(x, type);
    return {bits, unit.flags};
}

// Works for both types, since a NaN remains one when a single is widened.
bool is_nan(Operand x) {
    return std::isnan(quick_floats::as_double(x));
}

TEST(SoftFloat, CalculatesAsTheHostInAllRoundingModes) {
    Numbers numbers;
    for (int i = 0; i < 400'000; ++i) {
        // Type, rounding and operation repeat after 2 * 4 * 5 = 40 turns, so each combination gets
        // 10,000 of them, less those with NaNs. Turn 27, for example, divides doubles (27 / 8 = 3)
        // with rounding mode 27 / 2 % 4 = 1.
        const Type type = types[i % 2];
        const auto rounding = static_cast<SoftFloat::Rounding>(i / 2 % 4);
        const unsigned operation = static_cast<unsigned>(i / 8) % 5;
        const Operand x = numbers.next(type), y = numbers.next(type);
        if (is_nan(x) || is_nan(y)) continue;  // NaNs have rules of their own
        Answer expected =
            type == SoftFloat::Single
                ? ask_host(
                      rounding, type,
                      operation_on_host(operation, quick_floats::as_single(x), quick_floats::as_single(y)))
                : ask_host(
                      rounding, type,
                      operation_on_host(operation, quick_floats::as_double(x), quick_floats::as_double(y)));
        // The NaN for an invalid operation, such as infinity minus infinity, has different bits on
        // different hosts. The unit has to answer with all bits set. As NaN operands were skipped,
        // no other NaNs can come up.
        if (expected.flags & SoftFloat::invalid)
            expected.bits = type == SoftFloat::Single ? 0xFFFFFFFF : ~uint64_t{0};
        const Answer actual = calculate(operation, rounding, x, y, type);
        ASSERT_EQ(actual, expected) << std::hex << "operation " << operation << " on " << x.bits << " and "
                                    << y.bits << ", rounding " << rounding << ": " << actual.bits
                                    << " and flags " << actual.flags << ", not " << expected.bits << " and "
                                    << expected.flags;
    }
}

// Each turn checks three conversions: between float types, from a whole number to a float, and
// from a float to a whole number. A NaN skips all three.
TEST(SoftFloat, ConvertsAsTheHostInAllRoundingModes) {
    Numbers numbers;
    for (int i = 0; i < 400'000; ++i) {
        const Type from = types[i % 2], to = types[i / 2 % 2];
        const auto rounding = static_cast<SoftFloat::Rounding>(i / 4 % 4);
        const Operand x = numbers.next(from);
        if (is_nan(x)) continue;
        // Widening to a double is exact, so any rounding comes from what ask_host() does with the
        // value.
        const auto value = [=] {
            volatile double number = quick_floats::as_double(x);
            return static_cast<double>(number);
        };
        SoftFloat unit{.rounding = rounding};
        const uint64_t bits = unit.convert(x, to);
        ASSERT_EQ((Answer{bits, unit.flags}), ask_host(rounding, to, value)) << std::hex << x.bits;

        // Whole numbers to floats, and back.
        const bool is_signed = i / 16 % 2;
        const Type whole = is_signed ? SoftFloat::Signed : SoftFloat::Unsigned;
        const uint32_t number = numbers.next_whole();
        // A double holds every 32-bit whole number exactly, so only the step to a single can
        // round: 16777217 becomes 16777216 to nearest, but 16777218 upward.
        const double exact = is_signed ? static_cast<int32_t>(number) : double{static_cast<double>(number)};
        SoftFloat into{.rounding = rounding};
        const uint64_t floating = into.convert({number, whole}, to);
        ASSERT_EQ((Answer{floating, into.flags}), ask_host(rounding, to, [=] {
                      volatile double kept = exact;
                      return static_cast<double>(kept);
                  }));

        // The limits apply to the rounded number: 2147483647.5 fits a signed number when rounded
        // toward zero, but not when rounded to nearest, which gives 2147483648.
        const Answer rounded = ask_host(rounding, SoftFloat::Double, [=] { return std::rint(value()); });
        const double nearest = std::bit_cast<double>(rounded.bits);
        const bool fits =
            is_signed ? nearest >= -0x1p31 && nearest < 0x1p31 : value() >= 0 && nearest < 0x1p32;
        SoftFloat back{.rounding = rounding};
        const auto result = static_cast<uint32_t>(back.convert(x, whole));
        if (fits) {
            // Goes through int64_t because converting a negative double directly to an unsigned
            // type is undefined. -1 becomes 0xFFFFFFFF this way.
            ASSERT_EQ(result, static_cast<uint32_t>(static_cast<int64_t>(nearest))) << std::hex << x.bits;
            ASSERT_EQ(back.flags, nearest == value() ? 0 : SoftFloat::inexact) << std::hex << x.bits;
        } else {
            // A number that doesn't fit becomes the nearest limit. The <= catches cases such as
            // -0.25 rounded to -0.0, which have to give 0.
            const uint32_t limit = is_signed      ? (nearest < 0 ? 0x80000000 : 0x7FFFFFFF)
                                   : nearest <= 0 ? 0
                                                  : 0xFFFFFFFF;
            ASSERT_EQ(result, limit) << std::hex << x.bits;
            // Only invalid is expected here, without inexact, even if the number had a fraction.
            ASSERT_EQ(back.flags, SoftFloat::invalid) << std::hex << x.bits;
            // Tells a finite number that was too large or too small, such as 1e20, from an
            // infinity.
            ASSERT_EQ(back.limited, std::isfinite(value())) << std::hex << x.bits;
        }
    }
}

// SoftFloat adds the exact product. The host does the same, since a double can hold any product of two
// singles exactly.
TEST(SoftFloat, AccumulatesAsTheHost) {
    Numbers numbers;
    for (int i = 0; i < 300'000; ++i) {
        const Operand x = numbers.next(SoftFloat::Single), y = numbers.next(SoftFloat::Single);
        const Operand sum = numbers.next(SoftFloat::Double);
        if (is_nan(x) || is_nan(y) || is_nan(sum)) continue;
        const Type type = types[i % 2];
        const auto rounding = static_cast<SoftFloat::Rounding>(i / 2 % 4);
        const auto how = static_cast<SoftFloat::Accumulate>(i / 8 % 3);
        // Single results are expected to be rounded toward zero whatever mode the unit is set to.
        // The host rounds twice here, first the sum to a double and then to a single, but cutting
        // off twice gives the same as cutting off once.
        Answer expected = ask_host(type == SoftFloat::Single ? SoftFloat::TowardZero : rounding, type, [=] {
            // Two fractions of 24 bits need at most 48 of a double's 53, so the product raises no
            // flags and only the sum can round.
            volatile double product = quick_floats::as_double(x) * quick_floats::as_double(y);
            volatile double other = quick_floats::as_double(sum);
            if (how == SoftFloat::Accumulate::Add) return other + product;
            return how == SoftFloat::Accumulate::Subtract ? other - product : product - other;
        });
        if (expected.flags & SoftFloat::invalid)
            expected.bits = type == SoftFloat::Single ? 0xFFFFFFFF : ~uint64_t{0};
        // A true zero, such as 1 - 1, has no flags. A zero left over from a tiny number has some,
        // and goes on to the next test.
        const bool is_zero = (expected.bits & 0x7FFFFFFF) == 0 && expected.flags == 0;
        // An exponent field of 0 means a result below the smallest normal single. It becomes a
        // zero with the same sign and both flags, even where the host could hold it exactly as a
        // denormal.
        if (type == SoftFloat::Single && !is_zero && (expected.bits & 0x7F800000) == 0)
            expected = {expected.bits & 0x80000000,
                        SoftFloat::underflow | SoftFloat::inexact};  // no denormals
        SoftFloat unit{.rounding = rounding};
        const uint64_t bits = unit.accumulate(static_cast<uint32_t>(x.bits), static_cast<uint32_t>(y.bits),
                                              sum.bits, how, type);
        ASSERT_EQ((Answer{bits, unit.flags}), expected)
            << std::hex << x.bits << " * " << y.bits << ", " << sum.bits;
    }
}

// SoftFloat itself is the reference here, so NaNs needn't be skipped.
TEST(SoftFloat, QuickAnswersAreTheSame) {
    Numbers numbers;
    unsigned answered = 0;
    for (int i = 0; i < 400'000; ++i) {
        const Type type = types[i % 2];
        const Operand x = numbers.next(types[i / 2 % 2]), y = numbers.next(types[i / 4 % 2]);
        const Operand sum = numbers.next(SoftFloat::Double);
        const auto single_x = static_cast<uint32_t>(x.bits), single_y = static_cast<uint32_t>(y.bits);
        const auto how = static_cast<SoftFloat::Accumulate>(i / 8 % 3);
        // Half of the groups of eight turns use mode 0 and the others go through all four modes,
        // so mode 0 gets five of every eight.
        const SoftFloat before{.rounding = static_cast<SoftFloat::Rounding>(i / 8 % 8 < 4 ? 0 : i / 8 % 4)};
        const auto expect_same = [&](auto quick, auto slow) {
            // Both start from the same state, so that flags and rounding can be compared
            // afterwards. A quick answer that isn't sure counts for nothing, and its bits aren't
            // looked at.
            SoftFloat unit = before, witness = before;
            const quick_floats::Quick answer = quick(unit);
            if (!answer.is_sure) return;
            ++answered;
            const uint64_t bits = slow(witness);
            EXPECT_EQ(answer.bits, bits) << std::hex << x.bits << ", " << y.bits;
            EXPECT_EQ(unit.flags, witness.flags) << std::hex << x.bits << ", " << y.bits;
            EXPECT_EQ(unit.rounding, witness.rounding);
        };
        expect_same([&](SoftFloat& u) { return quick_floats::add(u, x, y, type, false); },
                    [&](SoftFloat& u) { return u.add(x, y, type); });
        // The last argument turns the quick addition into a subtraction.
        expect_same([&](SoftFloat& u) { return quick_floats::add(u, x, y, type, true); },
                    [&](SoftFloat& u) { return u.subtract(x, y, type); });
        expect_same([&](SoftFloat& u) { return quick_floats::multiply(u, x, y, type); },
                    [&](SoftFloat& u) { return u.multiply(x, y, type); });
        expect_same([&](SoftFloat& u) { return quick_floats::divide(u, x, y, type); },
                    [&](SoftFloat& u) { return u.divide(x, y, type); });
        // Takes turns between a whole number that becomes a single and a single that becomes a
        // whole number.
        const Operand number = numbers.next(i / 2 % 2 ? SoftFloat::Signed : SoftFloat::Single);
        const Type other = number.type == SoftFloat::Signed ? SoftFloat::Single : SoftFloat::Signed;
        expect_same([&](SoftFloat& u) { return quick_floats::convert(u, number, other); },
                    [&](SoftFloat& u) { return u.convert(number, other); });
        expect_same(
            [&](SoftFloat& u) {
                return quick_floats::accumulate(u, single_x, single_y, sum.bits, how, type);
            },
            [&](SoftFloat& u) { return u.accumulate(single_x, single_y, sum.bits, how, type); });
        // An ASSERT inside the lambda would only leave the lambda, so the test ends here after the
        // first turn with a failure.
        if (HasFailure()) return;
    }
    // Without this, the test would pass even if the quick functions were never sure. Up to six
    // answers per turn can count.
    EXPECT_GT(answered, 100'000u);
}

// Modes that IEEE 754 doesn't have, and results that it leaves open.
TEST(SoftFloat, HasWaysOfItsOwn) {
    struct Case {
        SoftFloat unit;
        // A plain function pointer is enough, since the lambdas below capture nothing.
        uint64_t (*run)(SoftFloat&);
        uint64_t bits;
        uint32_t flags;
    };
    // Doubles the largest finite single. With wrap_overflow the exponent field simply goes on from
    // 254 to 255 and the fraction stays, which gives 0x7FFFFFFF instead of an infinity, with
    // overflow as the only flag.
    constexpr auto larger = [](SoftFloat& unit) {
        return unit.multiply({0x7F7FFFFF, SoftFloat::Single}, {0x40000000, SoftFloat::Single},
                             SoftFloat::Single);
    };
    // 1e-40 is below the smallest normal single, about 1.18e-38. As a denormal it is 71362
    // (0x116C2) steps of 2^-149. With flush it becomes 0, unless keep_tiny is set too.
    constexpr auto tiny = [](SoftFloat& unit) {
        return unit.convert({std::bit_cast<uint64_t>(1e-40), SoftFloat::Double}, SoftFloat::Single);
    };
    // A quiet NaN passes through with its own bits and no flag. The signalling one below raises
    // invalid and is replaced by all ones.
    constexpr auto quiet = [](SoftFloat& unit) {
        return unit.add({0x7FC00001, SoftFloat::Single}, {0x3F800000, SoftFloat::Single}, SoftFloat::Single);
    };
    constexpr auto signalling = [](SoftFloat& unit) {
        return unit.add({0x7F800001, SoftFloat::Single}, {0x3F800000, SoftFloat::Single}, SoftFloat::Single);
    };
    // 0 minus the smallest denormal is exact, so no flag is raised. With flush the answer is a
    // positive 0, still without flags, as if the operand had been 0. A tiny result that is flushed
    // does raise flags.
    constexpr auto denormal = [](SoftFloat& unit) {
        return unit.subtract({0, SoftFloat::Single}, {1, SoftFloat::Single}, SoftFloat::Single);
    };
    for (const Case& c : {
             // The first row has to name Case, because the type of the list is deduced from it.
             Case{{.wrap_overflow = true}, larger, 0x7FFFFFFF, SoftFloat::overflow},
             {{}, tiny, 0x000116C2, SoftFloat::underflow | SoftFloat::inexact},
             {{.flush = true}, tiny, 0, SoftFloat::underflow | SoftFloat::inexact},
             {{.flush = true, .keep_tiny = true},
              tiny,
              0x000116C2,
              SoftFloat::underflow | SoftFloat::inexact},
             {{}, quiet, 0x7FC00001, 0},
             {{}, signalling, 0xFFFFFFFF, SoftFloat::invalid},
             {{}, denormal, 0x80000001, 0},
             {{.flush = true}, denormal, 0, 0},
         }) {
        // The calculation changes the unit's flags, and the row is const, so it runs on a copy.
        SoftFloat unit = c.unit;
        EXPECT_EQ(c.run(unit), c.bits);
        EXPECT_EQ(unit.flags, c.flags) << std::hex << c.bits;
    }
}

}  // namespace
}  // namespace ivra
