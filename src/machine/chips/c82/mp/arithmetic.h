// Instructions that calculate with integers.
#pragma once

#include <bit>
#include <cstdint>
#include <type_traits>

#include "base/bytes.h"
#include "machine/chips/c82/mp/instructions.h"
#include "machine/chips/c82/mp/mp.h"

namespace ivra::c82_mp {

// --- Logic and arithmetic

// A bitwise operation. The lowest four bits of the opcode are the truth table:
//
//     bit 0  result if both inputs are 1
//     bit 1  result if only the operand is 1
//     bit 2  result if only the register is 1
//     bit 3  result if both inputs are 0
template <uint32_t table>
void logic(Mp& mp, uint32_t word, uint32_t operand) {
    const uint32_t a = mp.regs.r[field_n(word)], b = operand;
    const auto term = [](unsigned number, uint32_t value) { return bit(table, number) ? value : 0; };
    mp.set(field_d(word), term(0, a & b) | term(1, ~a & b) | term(2, a & ~b) | term(3, ~a & ~b));
}

template <bool subtracts, bool may_overflow>
void add(Mp& mp, uint32_t word, uint32_t operand) {
    const auto a = static_cast<int32_t>(operand), b = static_cast<int32_t>(mp.regs.r[field_n(word)]);
    int32_t result;
    const bool overflow =
        subtracts ? __builtin_sub_overflow(a, b, &result) : __builtin_add_overflow(a, b, &result);
    if (overflow && !may_overflow) mp.interrupt(int_integer_overflow);
    mp.set(field_d(word), static_cast<uint32_t>(result));
}

// Bits 0 to 3 say whether a > b, a <= b, a < b and a >= b.
template <class Number>
constexpr uint32_t order(Number a, Number b) {
    return (a > b ? 1 : 2) | (a < b ? 4 : 8);
}

// Bits of the result:
//
//     0 and 1  a == b and a != b
//     2 to 5   order() of a and b as signed numbers
//     6 to 9   order() of a and b as unsigned numbers
template <class Signed>
constexpr uint32_t comparison(uint32_t a, uint32_t b) {
    using Unsigned = std::make_unsigned_t<Signed>;
    return (static_cast<Signed>(a) == static_cast<Signed>(b) ? 1 : 2) |
           order(static_cast<Signed>(a), static_cast<Signed>(b)) << 2 |
           order(static_cast<Unsigned>(a), static_cast<Unsigned>(b)) << 6;
}

inline void compare(Mp& mp, uint32_t word, uint32_t operand) {
    const uint32_t other = mp.regs.r[field_n(word)];
    mp.set(field_d(word), comparison<int8_t>(operand, other) | comparison<int16_t>(operand, other) << 10 |
                              comparison<int32_t>(operand, other) << 20);
}

inline void leftmost_one(Mp& mp, uint32_t word, uint32_t) {
    mp.set(field_d(word), static_cast<uint32_t>(std::countl_zero(mp.regs.r[field_n(word)])));
}
inline void rightmost_one(Mp& mp, uint32_t word, uint32_t) {
    const uint32_t value = mp.regs.r[field_n(word)];
    mp.set(field_d(word), value != 0 ? 31 - static_cast<uint32_t>(std::countr_zero(value)) : 32);
}

// --- Shifts. A shift rotates a number, and then replaces the bits outside a mask.

enum class Outside : uint8_t { Zero, Old, Sign };  // what the bits outside the mask become
// Which bits the mask can include, if the shift rotates to the left by n places.
enum class ShiftMask : uint8_t {
    End,    // all 32 bits
    Moved,  // bits 0 to n - 1: the bits that have wrapped around
    Kept    // bits n to 31: the bits that have not wrapped around
};

struct Rotation {
    uint32_t amount, mask;
};
// If `empty_unmoved` is true, the kind ShiftMask::Moved gives an empty mask for a rotation by 0 places.
template <ShiftMask kind, bool empty_unmoved>
constexpr Rotation rotation(uint32_t word, uint32_t operand, uint32_t end) {
    const bool right = bit(word, 10), inverted = bit(word, 11);
    const uint32_t amount = (right ? -operand : operand) & 31;
    uint32_t mask = end != 0 ? (1u << end) - 1 : ~0u;
    if (inverted) mask = ~mask;
    const uint32_t moved = (1u << amount) - 1;
    if (kind == ShiftMask::Moved && (amount != 0 || empty_unmoved)) mask &= moved;
    if (kind == ShiftMask::Kept) mask &= ~moved;
    return {amount, mask};
}

template <Outside outside, ShiftMask kind, bool empty_unmoved = false>
void shift(Mp& mp, uint32_t word, uint32_t operand) {
    uint32_t end = word >> 5 & 31;
    if (form_of(word) == Form::Register && end != 0) end = mp.regs.r[(word & 31) | 1] & 31;
    const auto [amount, mask] = rotation<kind, empty_unmoved>(word, operand, end);
    const uint32_t rotated = std::rotl(mp.regs.r[field_n(word)], static_cast<int>(amount));
    uint32_t others = 0;
    if (outside == Outside::Old) others = mp.regs.r[field_d(word)];
    if (outside == Outside::Sign) {
        // Fills each gap in the mask with copies of the bit just below the gap. For example, the 8-bit mask
        // 00001111 has a gap in the upper four bits, and bit 3 is just below it:
        //
        //     bit 3 is 0  ~(11110000 + 00000000) = 00001111, so the gap becomes 0000
        //     bit 3 is 1  ~(11110000 + 00010000) = 11111111, so the gap becomes 1111
        //
        // The bits outside the gap are ignored.
        const uint32_t ones = (rotated & mask) << 1 & ~mask;
        others = ~(~mask + ones);
    }
    mp.set(field_d(word), (rotated & mask) | (others & ~mask));
}

}  // namespace ivra::c82_mp
