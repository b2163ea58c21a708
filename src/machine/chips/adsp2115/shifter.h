// Operations of the shifter. Bits 8 to 10 of an instruction select the operand. The count comes from SE or
// from the instruction; a negative count shifts to the right.
#pragma once

#include <algorithm>
#include <bit>
#include <cstdint>

#include "machine/chips/adsp2115/arithmetic.h"

namespace ivra::adsp2115 {

// --- Shifts with a 32-bit result. The operand starts in the upper half (HI) or in the lower half (LO).

constexpr uint32_t high_half(uint16_t value) {
    return uint32_t{value} << 16;
}
constexpr uint32_t sign_extended(uint16_t value) {
    return static_cast<uint32_t>(static_cast<int16_t>(value));
}

constexpr uint32_t shift_logical(uint32_t value, int count) {
    const uint64_t wide = value;
    return static_cast<uint32_t>(count >= 0 ? wide << std::min(count, 32) : wide >> std::min(-count, 32));
}
constexpr uint32_t shift_arithmetic(uint32_t value, int count) {
    if (count >= 0) return shift_logical(value, count);
    return static_cast<uint32_t>(static_cast<int32_t>(value) >> std::min(-count, 31));
}

inline uint32_t lshift_high(const Adsp2115Registers&, uint16_t value, int count) {
    return shift_logical(high_half(value), count);
}
inline uint32_t lshift_low(const Adsp2115Registers&, uint16_t value, int count) {
    return shift_logical(value, count);
}
inline uint32_t ashift_high(const Adsp2115Registers&, uint16_t value, int count) {
    return shift_arithmetic(high_half(value), count);
}
inline uint32_t ashift_low(const Adsp2115Registers&, uint16_t value, int count) {
    return shift_arithmetic(sign_extended(value), count);
}
// `exponent` is the result of EXP. If it is positive, `value` comes from an addition that overflowed, and the
// carry flag contains the correct sign.
inline uint32_t norm_high(const Adsp2115Registers& regs, uint16_t value, int exponent) {
    if (exponent <= 0) return shift_logical(high_half(value), -exponent);
    const uint32_t sign = regs.status.astat & flag_ac ? 1u << 31 : 0;
    return shift_arithmetic(sign | high_half(value) >> 1, 1 - exponent);
}
inline uint32_t norm_low(const Adsp2115Registers&, uint16_t value, int exponent) {
    return shift_logical(value, -exponent);
}

template <uint32_t (*function)(const Adsp2115Registers&, uint16_t value, int count), bool keep = false>
void shift_into_sr(Adsp2115Registers& regs, uint16_t value, int count) {
    const uint32_t result = function(regs, value, count);
    regs.bank.set_sr(keep ? regs.bank.sr() | result : result);
}

// --- Exponents. If the n bits below the sign bit are copies of the sign bit, the exponent is -n.

constexpr int exponent(uint16_t value, bool negative) {
    return std::bit_width(static_cast<uint16_t>(negative ? ~value : value)) - 15;
}
inline void set_exponent(Adsp2115Registers& regs, bool negative, int value) {
    regs.status.astat = (regs.status.astat & ~flag_ss) | (negative ? flag_ss : 0);
    regs.bank.r[reg_se] = static_cast<uint16_t>(value);
}

inline void exp_high(Adsp2115Registers& regs, uint16_t value, int) {
    const bool negative = bit(value, 15);
    set_exponent(regs, negative, exponent(value, negative));
}
// Like exp_high(), but for the result of an addition. If the addition overflowed, the exponent is 1.
inline void exp_high_extended(Adsp2115Registers& regs, uint16_t value, int count) {
    if (regs.status.astat & flag_av)
        set_exponent(regs, !bit(value, 15), 1);
    else
        exp_high(regs, value, count);
}
// Continues exp_high() with the low half of a 32-bit number. Changes the exponent only if all bits of the
// high half are sign bits.
inline void exp_low(Adsp2115Registers& regs, uint16_t value, int) {
    constexpr int all_signs = -15;
    const bool negative = regs.status.astat & flag_ss;
    if (static_cast<int16_t>(regs.bank.r[reg_se]) == all_signs)
        set_exponent(regs, negative, exponent(value, negative) - 16);
}
// Called for each number of a block. SB becomes the largest exponent so far.
inline void expadj(Adsp2115Registers& regs, uint16_t value, int) {
    const int found = exponent(value, bit(value, 15));
    regs.bank.sb = static_cast<int8_t>(std::max<int>(regs.bank.sb, found));
}

}  // namespace ivra::adsp2115
