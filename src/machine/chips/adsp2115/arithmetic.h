// Operations of the arithmetic unit and the multiplier. Bits 8 to 10 of an instruction select operand X. Bits
// 11 and 12 select operand Y. If bit 18 is set, the result goes to the feedback register.
#pragma once

#include <cstdint>

#include "base/bytes.h"
#include "machine/chips/adsp2115/adsp2115.h"

namespace ivra::adsp2115 {

// Returns the register that holds operand X. The unit has two registers of its own for this, `first` and
// `second`. It can also read AR, MR0 to MR2, SR0 and SR1.
constexpr unsigned x_register(uint32_t word, unsigned first, unsigned second) {
    const unsigned number = bits(word, 8, 3);
    return number == 0 ? first : number == 1 ? second : reg_ar - 2 + number;
}
inline uint16_t y_operand(const Adsp2115Bank& bank, uint32_t word, unsigned first, uint16_t feedback) {
    const unsigned number = bits(word, 11, 2);
    return number < 2 ? bank.r[first + number] : number == 2 ? feedback : 0;
}
constexpr bool into_feedback(uint32_t word) {
    return bit(word, 18);
}

// --- The arithmetic unit

inline uint16_t arithmetic_x(const Adsp2115Bank& bank, uint32_t word) {
    return bank.r[x_register(word, reg_ax0, reg_ax1)];
}
inline uint16_t arithmetic_y(const Adsp2115Bank& bank, uint32_t word) {
    return y_operand(bank, word, reg_ay0, bank.af);
}

struct Sum {
    uint16_t value;
    bool carry = false, overflow = false;
};

// The arithmetic unit's operations on X, Y and the carry.
constexpr Sum add(uint16_t a, uint16_t b, unsigned carry) {
    const unsigned sum = a + b + carry;
    return {static_cast<uint16_t>(sum), bit(sum, 16), bit((a ^ sum) & (b ^ sum), 15)};
}
constexpr Sum add_without_carry(uint16_t x, uint16_t y, unsigned) {
    return add(x, y, 0);
}
constexpr Sum subtract(uint16_t x, uint16_t y, unsigned) {
    return add(x, ~y, 1);
}
constexpr Sum subtract_with_carry(uint16_t x, uint16_t y, unsigned carry) {
    return add(x, ~y, carry);
}
constexpr Sum subtract_from_y(uint16_t x, uint16_t y, unsigned) {
    return add(y, ~x, 1);
}
constexpr Sum subtract_from_y_with_carry(uint16_t x, uint16_t y, unsigned carry) {
    return add(y, ~x, carry);
}
constexpr Sum negate_y(uint16_t, uint16_t y, unsigned) {
    return add(0, ~y, 1);
}
constexpr Sum increment_y(uint16_t, uint16_t y, unsigned) {
    return add(y, 0, 1);
}
// Unlike the other subtractions, this one sets the carry if it borrows.
constexpr Sum decrement_y(uint16_t, uint16_t y, unsigned) {
    Sum sum = add(y, 0xFFFF, 0);
    sum.carry = !sum.carry;
    return sum;
}
constexpr Sum pass_y(uint16_t, uint16_t y, unsigned) {
    return {y};
}
constexpr Sum not_y(uint16_t, uint16_t y, unsigned) {
    return {static_cast<uint16_t>(~y)};
}
constexpr Sum not_x(uint16_t x, uint16_t, unsigned) {
    return {static_cast<uint16_t>(~x)};
}
constexpr Sum and_(uint16_t x, uint16_t y, unsigned) {
    return {static_cast<uint16_t>(x & y)};
}
constexpr Sum or_(uint16_t x, uint16_t y, unsigned) {
    return {static_cast<uint16_t>(x | y)};
}
constexpr Sum xor_(uint16_t x, uint16_t y, unsigned) {
    return {static_cast<uint16_t>(x ^ y)};
}
constexpr Sum absolute_x(uint16_t x, uint16_t, unsigned) {
    return bit(x, 15) ? add(0, ~x, 1) : Sum{x};
}

template <Sum (*operation)(uint16_t x, uint16_t y, unsigned carry)>
void arithmetic(Adsp2115& dsp, uint32_t word) {
    Adsp2115Bank& bank = dsp.regs.bank;
    Adsp2115Registers::Status& status = dsp.regs.status;
    const unsigned carry = status.astat & flag_ac ? 1 : 0;
    Sum sum = operation(arithmetic_x(bank, word), arithmetic_y(bank, word), carry);

    const bool negative = bit(sum.value, 15);
    const uint8_t cleared = flag_az | flag_an | flag_ac | (status.mstat & mode_keep_av ? 0 : flag_av);
    status.astat = (status.astat & ~cleared) | (sum.value == 0 ? flag_az : 0) | (negative ? flag_an : 0) |
                   (sum.overflow ? flag_av : 0) | (sum.carry ? flag_ac : 0);

    if (into_feedback(word)) {
        bank.af = sum.value;
    } else {
        if (sum.overflow && status.mstat & mode_saturate_ar) sum.value = negative ? 0x7FFF : 0x8000;
        bank.r[reg_ar] = sum.value;
    }
}

inline void absolute(Adsp2115& dsp, uint32_t word) {
    uint8_t& astat = dsp.regs.status.astat;
    astat = (astat & ~flag_as) | (bit(arithmetic_x(dsp.regs.bank, word), 15) ? flag_as : 0);
    arithmetic<absolute_x>(dsp, word);
}

// --- Division. Each instruction shifts one bit of the quotient into AY0. The dividend is in AF and AY0.

inline void shift_in_quotient(Adsp2115Registers& regs, uint16_t rest, bool quotient_bit) {
    uint16_t& low = regs.bank.r[reg_ay0];
    regs.bank.af = static_cast<uint16_t>(rest << 1 | low >> 15);
    low = static_cast<uint16_t>(low << 1 | quotient_bit);
}
inline void set_quotient_sign(Adsp2115Registers& regs, bool negative) {
    regs.status.astat = (regs.status.astat & ~flag_aq) | (negative ? flag_aq : 0);
}
inline void divide_signs(Adsp2115& dsp, uint32_t word) {
    Adsp2115Registers& regs = dsp.regs;
    const uint16_t divisor = arithmetic_x(regs.bank, word), dividend = arithmetic_y(regs.bank, word);
    const bool negative = bit<unsigned>(divisor ^ dividend, 15);
    set_quotient_sign(regs, negative);
    shift_in_quotient(regs, dividend, negative);
}
inline void divide(Adsp2115& dsp, uint32_t word) {
    Adsp2115Registers& regs = dsp.regs;
    const uint16_t divisor = arithmetic_x(regs.bank, word), dividend = regs.bank.af;
    const auto rest =
        static_cast<uint16_t>(regs.status.astat & flag_aq ? dividend + divisor : dividend - divisor);
    const bool negative = bit<unsigned>(divisor ^ rest, 15);
    set_quotient_sign(regs, negative);
    shift_in_quotient(regs, rest, !negative);
}

// --- The multiplier

// Rounds the upper part of `value`, which begins at bit 16. In a tie, the upper part becomes even: 0x18000
// and 0x28000 both become 0x20000. It is a tie if the lowest 16 bits of `tested_for_tie` are 0x8000.
constexpr int64_t rounded(int64_t value, int64_t tested_for_tie) {
    const int64_t up = value + 0x8000;
    return (tested_for_tie & 0xFFFF) == 0x8000 ? up & ~int64_t{0x10000} : up;
}

// The product alone, MR plus the product, or MR minus the product.
enum class Result : uint8_t { Product, Sum, Difference };
enum class Factors : uint8_t { SignedSigned, SignedUnsigned, UnsignedSigned, UnsignedUnsigned };

template <Factors factors>
int64_t product(const Adsp2115Registers& regs, uint32_t word) {
    using enum Factors;
    const uint16_t x = regs.bank.r[x_register(word, reg_mx0, reg_mx1)];
    const uint16_t y = y_operand(regs.bank, word, reg_my0, regs.bank.mf);
    const int64_t x_value =
        factors == SignedSigned || factors == SignedUnsigned ? static_cast<int16_t>(x) : x;
    const int64_t y_value =
        factors == SignedSigned || factors == UnsignedSigned ? static_cast<int16_t>(y) : y;
    return x_value * y_value * (regs.status.mstat & mode_integers ? 1 : 2);
}

template <Result kind, Factors factors, bool round = false>
void multiply(Adsp2115& dsp, uint32_t word) {
    Adsp2115Registers& regs = dsp.regs;
    const int64_t added = product<factors>(regs, word);
    int64_t result = added;
    if constexpr (kind == Result::Sum) result = regs.bank.mr() + added;
    if constexpr (kind == Result::Difference) result = regs.bank.mr() - added;
    // The chip tests the product (`added`) for a tie. If the product is 0, it tests the result instead.
    if constexpr (round) result = rounded(result, added != 0 ? added : result);

    if (into_feedback(word)) {
        regs.bank.mf = static_cast<uint16_t>(result >> 16);
        return;
    }
    regs.bank.set_mr(result);
    const int64_t upper = regs.bank.mr() >> 31;
    regs.status.astat = (regs.status.astat & ~flag_mv) | (upper != 0 && upper != -1 ? flag_mv : 0);
}

inline void saturate_mr(Adsp2115& dsp, uint32_t) {
    Adsp2115Bank& bank = dsp.regs.bank;
    if (dsp.regs.status.astat & flag_mv) bank.set_mr(bank.mr() < 0 ? -0x80000000LL : 0x7FFFFFFF);
}

}  // namespace ivra::adsp2115
