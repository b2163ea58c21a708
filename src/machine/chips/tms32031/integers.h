// Integer operations. They return the result and update the status. In an instruction such as "ADDI s,d", `a`
// is the old value of the destination, and `b` is the source.
#pragma once

#include <algorithm>
#include <cstdint>

#include "base/bytes.h"
#include "machine/chips/tms32031/registers.h"

namespace ivra::tms32031 {

// The flags that every result sets or clears.
inline constexpr uint32_t result_flags = flag_v | flag_z | flag_n | flag_uf;

inline uint32_t with_flags(uint32_t& status, uint32_t value, uint32_t others = 0) {
    const uint32_t sign = value >> 31 ? flag_n : 0;
    status = (status & ~result_flags) | sign | (value == 0 ? flag_z : 0) | others;
    return value;
}
inline void set_carry(uint32_t& status, bool carry) {
    status = (status & ~flag_c) | (carry ? flag_c : 0);
}

// --- Arithmetic

// Sets the flags and returns `value`. After an overflow in saturation mode, returns the lowest integer if
// `negative` is true, and otherwise the highest integer.
inline uint32_t arithmetic(uint32_t& status, uint32_t value, bool overflow, bool negative) {
    with_flags(status, value, overflow ? flag_v | flag_lv : 0);
    if (overflow && status & status_saturate) return 0x7FFFFFFFu + negative;
    return value;
}

inline uint32_t sum(uint32_t& status, uint32_t a, uint32_t b, uint32_t carry) {
    const uint64_t wide = uint64_t{a} + b + carry;
    const auto value = static_cast<uint32_t>(wide);
    set_carry(status, bit(wide, 32));
    return arithmetic(status, value, bit((a ^ value) & (b ^ value), 31), bit(a, 31));
}
inline uint32_t difference(uint32_t& status, uint32_t a, uint32_t b, uint32_t borrow) {
    const uint64_t wide = uint64_t{a} - b - borrow;
    const auto value = static_cast<uint32_t>(wide);
    set_carry(status, bit(wide, 32));
    return arithmetic(status, value, bit((a ^ b) & (a ^ value), 31), bit(a, 31));
}

inline uint32_t addi(uint32_t& status, uint32_t a, uint32_t b) {
    return sum(status, a, b, 0);
}
inline uint32_t addc(uint32_t& status, uint32_t a, uint32_t b) {
    return sum(status, a, b, status & flag_c);
}
inline uint32_t subi(uint32_t& status, uint32_t a, uint32_t b) {
    return difference(status, a, b, 0);
}
inline uint32_t subb(uint32_t& status, uint32_t a, uint32_t b) {
    return difference(status, a, b, status & flag_c);
}
inline uint32_t subri(uint32_t& status, uint32_t a, uint32_t b) {
    return subi(status, b, a);
}
inline uint32_t subrb(uint32_t& status, uint32_t a, uint32_t b) {
    return subb(status, b, a);
}
inline uint32_t negi(uint32_t& status, uint32_t a) {
    return subi(status, 0, a);
}
inline uint32_t negb(uint32_t& status, uint32_t a) {
    return subb(status, 0, a);
}
inline void cmpi(uint32_t& status, uint32_t a, uint32_t b) {
    subi(status, a, b);
}

inline uint32_t absi(uint32_t& status, uint32_t a) {
    const uint32_t magnitude = bit(a, 31) ? 0 - a : a;
    const uint32_t value = arithmetic(status, magnitude, bit(magnitude, 31), false);
    status &= ~flag_n;
    return value;
}

inline uint32_t mpyi(uint32_t& status, uint32_t a, uint32_t b) {
    const int64_t product = int64_t{sign_extend(a, 24)} * sign_extend(b, 24);
    const auto value = static_cast<int32_t>(product);
    return arithmetic(status, static_cast<uint32_t>(value), value != product, product < 0);
}

// One step of a division.
inline uint32_t subc(uint32_t&, uint32_t a, uint32_t b) {
    return a >= b ? (a - b) << 1 | 1 : a << 1;
}

// --- Logic

inline uint32_t ldi(uint32_t& status, uint32_t a) {
    return with_flags(status, a);
}
inline uint32_t not_(uint32_t& status, uint32_t a) {
    return with_flags(status, ~a);
}
inline uint32_t and_(uint32_t& status, uint32_t a, uint32_t b) {
    return with_flags(status, a & b);
}
inline uint32_t andn(uint32_t& status, uint32_t a, uint32_t b) {
    return with_flags(status, a & ~b);
}
inline uint32_t or_(uint32_t& status, uint32_t a, uint32_t b) {
    return with_flags(status, a | b);
}
inline uint32_t xor_(uint32_t& status, uint32_t a, uint32_t b) {
    return with_flags(status, a ^ b);
}
inline void tstb(uint32_t& status, uint32_t a, uint32_t b) {
    with_flags(status, a & b);
}

// --- Shifts and rotations

// Shifts to the left, or to the right if the count is negative. C is the last bit shifted out.
template <class Wide>  // int64_t for arithmetic shifts, uint64_t for logical shifts
uint32_t shift(uint32_t& status, Wide value, uint32_t count_operand) {
    const int32_t count = sign_extend(count_operand, 7);
    if (count >= 0) {
        const uint64_t wide = static_cast<uint64_t>(value) << count;
        set_carry(status, count > 0 && bit(wide, 32));
        return with_flags(status, static_cast<uint32_t>(wide));
    }
    const auto wide = static_cast<uint64_t>(value * 2 >> std::min(-count, 63));
    set_carry(status, bit(wide, 0));
    return with_flags(status, static_cast<uint32_t>(wide >> 1));
}
inline uint32_t ash(uint32_t& status, uint32_t a, uint32_t b) {
    return shift(status, int64_t{static_cast<int32_t>(a)}, b);
}
inline uint32_t lsh(uint32_t& status, uint32_t a, uint32_t b) {
    return shift(status, uint64_t{a}, b);
}

inline uint32_t rotated(uint32_t& status, uint32_t value, bool carry) {
    set_carry(status, carry);
    return with_flags(status, value);
}
inline uint32_t rol(uint32_t& status, uint32_t a) {
    return rotated(status, a << 1 | a >> 31, bit(a, 31));
}
inline uint32_t rolc(uint32_t& status, uint32_t a) {
    return rotated(status, a << 1 | (status & flag_c), bit(a, 31));
}
inline uint32_t ror(uint32_t& status, uint32_t a) {
    return rotated(status, a >> 1 | a << 31, bit(a, 0));
}
inline uint32_t rorc(uint32_t& status, uint32_t a) {
    return rotated(status, a >> 1 | status << 31, bit(a, 0));
}

}  // namespace ivra::tms32031
