/*
 * Runs instructions on an emulated ADSP-2115 and compares registers and flags with the same
 * calculation done in wider integers. A check puts operands into a machine's registers, sets mode
 * bits where they matter and executes an instruction word; the expected value is worked out
 * separately, then cut, saturated or rounded as the chip would. The arithmetic unit is tested with
 * pairs of edge values, division and the multiplier mainly with random numbers from fixed seeds,
 * so a failure repeats.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <random>

#include "machine/chips/adsp2115/adsp2115_machine.h"

namespace ivra {
namespace {

using namespace adsp2115;

// Returns the instruction word of an unconditional computation. `number` selects the operation. If `feedback`
// is true, the result goes to AF or MF.
constexpr uint32_t computation(unsigned number, unsigned x, unsigned y, bool feedback = false) {
    // The fields are not masked, so number must be below 32, x below 8 and y below 4, or one would
    // spill into the next. For example, number 19 with x 1 and y 1 gives 0x20000F + 0x26000 +
    // 0x800 + 0x100 = 0x22690F.
    return 0x20000F | (feedback ? 1u << 18 : 0) | number << 13 | y << 11 | x << 8;
}

// --- The arithmetic unit

struct Exact {
    int value;         // the result for signed operands, not cut to 16 bits
    int unsigned_sum;  // the result for unsigned operands; bit 16 is the carry
};
Exact exact_result(unsigned number, uint16_t x, uint16_t y, int carry) {
    const int sx = static_cast<int16_t>(x), sy = static_cast<int16_t>(y);
    // Subtraction adds the complement, so a carry means that nothing was borrowed: 5 - 3 is 5 +
    // 0xFFFC + 1 = 0x10002 with carry, 3 - 5 is 3 + 0xFFFA + 1 = 0xFFFE without.
    const int not_x = 0xFFFF - x, not_y = 0xFFFF - y;
    switch (number) {
        case 16: return {sy, 0};
        case 17: return {sy + 1, y + 1};
        case 18: return {sx + sy + carry, x + y + carry};
        case 19: return {sx + sy, x + y};
        case 20: return {-sy - 1, 0};
        case 21: return {-sy, not_y + 1};
        case 22: return {sx - sy + carry - 1, x + not_y + carry};
        case 23: return {sx - sy, x + not_y + 1};
        // Here the carry is set for y = 0 alone, unlike in the sum y + 0xFFFF, which carries for
        // every other y.
        case 24: return {sy - 1, y == 0 ? 0x10000 : 0};
        case 25: return {sy - sx, y + not_x + 1};
        case 26: return {sy - sx + carry - 1, y + not_x + carry};
        case 27: return {-sx - 1, 0};
        case 28: return {static_cast<int16_t>(x & y), 0};
        case 29: return {static_cast<int16_t>(x | y), 0};
        case 30: return {static_cast<int16_t>(x ^ y), 0};
        default: return {std::abs(sx), 0};
    }
}

TEST(Adsp2115Arithmetic, AgreesWithExactNumbers) {
    constexpr uint16_t edges[] = {0, 1, 2, 0x7FFE, 0x7FFF, 0x8000, 0x8001, 0xFFFE, 0xFFFF, 0x1234, 0xA5A5};
    for (unsigned number = 16; number < 32; ++number)
        for (const uint16_t x : edges)
            for (const uint16_t y : edges)
                for (unsigned setup = 0; setup < 8; ++setup) {
                    const bool carry = setup & 1, keep_av = setup & 2, saturate = setup & 4;
                    SCOPED_TRACE(testing::Message()
                                 << number << std::hex << " x " << x << " y " << y << " setup " << setup);
                    Adsp2115Machine machine;
                    machine.r(reg_ax1) = x;
                    machine.r(reg_ay1) = y;
                    // AV, AS and MV start out set, so the check of the flags shows which of them
                    // an operation clears and which it leaves alone.
                    machine.astat() = flag_av | flag_as | flag_mv | (carry ? flag_ac : 0);
                    machine.core.regs.status.mstat =
                        (keep_av ? mode_keep_av : 0) | (saturate ? mode_saturate_ar : 0);
                    machine.execute(computation(number, 1, 1));

                    const Exact exact = exact_result(number, x, y, carry);
                    const bool overflow = exact.value != static_cast<int16_t>(exact.value);
                    const int kept =
                        overflow && saturate ? (exact.value < 0 ? -0x8000 : 0x7FFF) : exact.value;
                    EXPECT_EQ(machine.r(reg_ar), static_cast<uint16_t>(kept));
                    const bool sign = number == 31 ? x >> 15 : true;
                    // AZ and AN follow the low 16 bits of the exact result, not the saturated AR.
                    // For 0x7FFF + 1 with saturation AR is 0x7FFF, yet AN is set because bit 15 of
                    // 0x8000 is.
                    const unsigned flags =
                        flag_mv | (sign ? flag_as : 0) | (overflow || keep_av ? flag_av : 0) |
                        (static_cast<uint16_t>(exact.value) == 0 ? flag_az : 0) |
                        (exact.value & 0x8000 ? flag_an : 0) | (exact.unsigned_sum >> 16 ? flag_ac : 0);
                    EXPECT_EQ(machine.astat(), flags);
                }
}

TEST(Adsp2115Arithmetic, UsesItsOwnRegistersAndTheResults) {
    Adsp2115Machine machine;
    // Each register holds 0x100 plus its own number, so a sum shows which two were read.
    for (unsigned number = 0; number < 16; ++number)
        machine.core.regs.bank.r[number] = static_cast<uint16_t>(0x100 + number);
    machine.core.regs.bank.af = 0x4000;
    constexpr unsigned x_registers[] = {reg_ax0, reg_ax1, reg_ar,  reg_mr0,
                                        reg_mr1, reg_mr2, reg_sr0, reg_sr1};
    constexpr uint16_t y_values[] = {0x100 + reg_ay0, 0x100 + reg_ay1, 0x4000, 0};
    for (unsigned x = 0; x < 8; ++x)
        for (unsigned y = 0; y < 4; ++y) {
            // AR is the destination as well as x operand 2, so the sum from the turn before must
            // be overwritten.
            machine.r(reg_ar) = 0x100 + reg_ar;
            machine.execute(computation(19, x, y));
            EXPECT_EQ(machine.r(reg_ar), 0x100 + x_registers[x] + y_values[y]) << x << " " << y;
        }
    machine.core.regs.status.mstat = mode_saturate_ar;
    machine.core.regs.bank.af = 0x7FFF;
    machine.execute(computation(17, 0, 2, true));
    EXPECT_EQ(machine.core.regs.bank.af, 0x8000) << "only AR is saturated";
}

// --- Division

// One DIVS and fifteen DIVQ instructions give a quotient of 16 bits.
int16_t divide(int32_t dividend, int16_t divisor) {
    Adsp2115Machine machine;
    machine.r(reg_ax0) = static_cast<uint16_t>(divisor);
    machine.r(reg_ay1) = static_cast<uint16_t>(dividend >> 16);
    machine.r(reg_ay0) = static_cast<uint16_t>(dividend);
    machine.execute(0x060800);  // divs ay1, ax0
    for (int step = 0; step < 15; ++step) machine.execute(0x070000);
    return static_cast<int16_t>(machine.r(reg_ay0));
}

TEST(Adsp2115Division, GivesTheTrueQuotient) {
    std::mt19937 random(1);
    for (int turn = 0; turn < 5000; ++turn) {
        const int divisor = static_cast<int>(random() % 0xFFFF) - 0x7FFF;
        const int quotient = static_cast<int>(random() % 0xFFFE) - 0x7FFE;
        if (divisor == 0) continue;
        // The chip divides fractions, so the quotient is `dividend` / (2 * `divisor`). The remainder, `left`,
        // has the same sign as the divisor.
        const int rest = static_cast<int>(random() % (2u * static_cast<unsigned>(std::abs(divisor))));
        // The range is 0 to 2 * |divisor| - 1, or -2 * |divisor| to -1 for a negative divisor.
        // Divisor 3, quotient 5 and rest 4 give a dividend of 30 + 4 = 34; divisor -3, quotient 5
        // and rest 1 give -30 - 2 = -32.
        const int left = divisor > 0 ? rest : -1 - rest;
        const int64_t dividend = int64_t{2} * quotient * divisor + left;
        if (dividend != static_cast<int32_t>(dividend)) continue;
        EXPECT_EQ(divide(static_cast<int32_t>(dividend), static_cast<int16_t>(divisor)), quotient)
            << dividend << " / " << divisor;
    }
}

// --- The multiplier

struct Factor {
    uint16_t value;
    bool is_signed;
    int64_t exact() const { return is_signed ? static_cast<int16_t>(value) : value; }
};

TEST(Adsp2115Multiplier, AgreesWithWideIntegers) {
    std::mt19937_64 random(1);
    constexpr uint16_t edges[] = {0, 1, 0x4000, 0x7FFF, 0x8000, 0xFFFF};
    const auto factor = [&] { return random() % 2 ? edges[random() % 6] : static_cast<uint16_t>(random()); };
    for (int turn = 0; turn < 20000; ++turn) {
        // Numbers 1 to 3 are the rounding forms, with both factors signed. From 4 on, number / 4 -
        // 1 chooses product, addition or subtraction, and number % 4 the signs: 9 adds to MR, with
        // x signed and y unsigned.
        const unsigned number = 1 + random() % 15;
        const bool integers = random() % 2, feedback = random() % 4 == 0;
        const bool rounds = number < 4;
        const Factor x{factor(), rounds || number % 4 < 2}, y{factor(), rounds || number % 2 == 0};
        // The shift leaves a signed number of 40 bits, the width of MR.
        const int64_t old_mr = static_cast<int64_t>(random()) >> 24;
        SCOPED_TRACE(testing::Message() << number << (integers ? " integers " : " ") << std::hex << x.value
                                        << " " << y.value << " MR " << old_mr);
        Adsp2115Machine machine;
        machine.r(reg_mx1) = x.value;
        machine.core.regs.bank.mf = y.value;
        machine.core.regs.bank.set_mr(old_mr);
        machine.core.regs.status.mstat = integers ? mode_integers : 0;
        machine.execute(computation(number, 1, 2, feedback));

        // Fraction mode doubles the product: 0x4000 * 0x4000, a half times a half, becomes
        // 0x20000000, a quarter.
        const int64_t product = x.exact() * y.exact() * (integers ? 1 : 2);
        const unsigned kind = rounds ? number - 1 : number / 4 - 1;
        int64_t exact = kind == 0 ? product : kind == 1 ? old_mr + product : old_mr - product;
        if (rounds) {
            // A tie is judged by the product, not by the sum. With MR 0x4000 and product 0x8000
            // the sum is 0xC000; adding 0x8000 gives 0x14000, and clearing bit 16 leaves 0x4000.
            const bool halfway = ((product != 0 ? product : old_mr) & 0xFFFF) == 0x8000;
            exact = (exact + 0x8000) & ~(halfway ? 0x10000LL : 0);
        }
        if (feedback) {
            EXPECT_EQ(machine.core.regs.bank.mf, static_cast<uint16_t>(exact >> 16));
            EXPECT_EQ(machine.core.regs.bank.mr(), old_mr);
            continue;
        }
        // MR wraps at 40 bits: the shifts drop the bits above and repeat bit 39 as the sign.
        const int64_t kept = exact << 24 >> 24;
        EXPECT_EQ(machine.core.regs.bank.mr(), kept);
        EXPECT_EQ(machine.astat(), kept == static_cast<int32_t>(kept) ? 0 : flag_mv);

        machine.execute(0x050000);  // if mv sat mr
        EXPECT_EQ(machine.core.regs.bank.mr(), std::clamp<int64_t>(kept, INT32_MIN, INT32_MAX));
    }
}

// The chip rounds to an even number if the lowest 16 bits of the product are 0x8000. It does the same if the
// product is 0 and the lowest 16 bits of MR are 0x8000.
TEST(Adsp2115Multiplier, RoundsHalvesToEven) {
    struct Case {
        int64_t mr;
        uint16_t factor;  // the product is 0x8000 times this
        int64_t result;
    };
    for (const Case& c : {Case{0x00000, 0, 0x08000},
                          {0x08000, 0, 0x00000},
                          {0x08001, 0, 0x10001},
                          {0x18000, 0, 0x20000},
                          {0x07FFF, 0, 0x0FFFF},
                          {0x00000, 1, 0x00000},
                          {0x10000, 1, 0x20000},
                          {0x04000, 1, 0x04000},
                          {0x08000, 2, 0x20000}}) {
        Adsp2115Machine machine;
        machine.core.regs.bank.set_mr(c.mr);
        // Doubled in fraction mode, this makes each unit of MY0 worth 0x8000. In the last case 2
        // gives 0x10000; with MR 0x8000 the sum is 0x18000, which rounds to 0x20000.
        machine.r(reg_mx0) = 0x4000;
        machine.r(reg_my0) = c.factor;
        machine.execute(computation(2, 0, c.factor == 0 ? 3 : 0));  // mr = mr + mx0 * my0 (rnd)
        EXPECT_EQ(machine.core.regs.bank.mr(), c.result) << std::hex << c.mr << " " << c.factor;
    }
}

}  // namespace
}  // namespace ivra
