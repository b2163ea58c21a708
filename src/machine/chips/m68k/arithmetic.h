// Arithmetic that is the same on the 68000 and the 68020. T is the type of the operands: uint8_t, uint16_t or
// uint32_t. `ccr` is the low byte of SR before the instruction.
#pragma once

#include <bit>
#include <concepts>
#include <cstdint>
#include <type_traits>

namespace ivra::m68k {

inline constexpr uint8_t flag_c = 0x01, flag_v = 0x02, flag_z = 0x04, flag_n = 0x08, flag_x = 0x10;

template <class T>
inline constexpr unsigned width = 8 * sizeof(T);

template <class T>
constexpr bool negative(T value) {
    return value >> (width<T> - 1) & 1;
}

// Replaces the low byte or word of a data register, or the whole register.
template <std::unsigned_integral T>
constexpr void set_low(uint32_t& reg, T value) {
    constexpr uint32_t taken = static_cast<T>(-1);
    reg = (reg & ~taken) | value;
}

// A result and its condition codes.
template <class T>
struct Flagged {
    T value;
    uint8_t ccr;
};

template <class T>
constexpr unsigned sign_zero(T value) {
    return (negative(value) ? flag_n : 0) | (value == 0 ? flag_z : 0);
}

// The condition codes after MOVE, AND, OR, EOR, NOT, TST, CLR, EXT, SWAP and multiplications: V and C are
// clear, and X keeps its value.
template <class T>
constexpr uint8_t logic_flags(T value, uint8_t ccr) {
    return sign_zero(value) | (ccr & flag_x);
}

template <class T>
constexpr Flagged<T> bit_and(T x, T y, uint8_t ccr) {
    const T value = x & y;
    return {value, logic_flags(value, ccr)};
}
template <class T>
constexpr Flagged<T> bit_or(T x, T y, uint8_t ccr) {
    const T value = x | y;
    return {value, logic_flags(value, ccr)};
}
template <class T>
constexpr Flagged<T> bit_xor(T x, T y, uint8_t ccr) {
    const T value = x ^ y;
    return {value, logic_flags(value, ccr)};
}

template <class T>
constexpr Flagged<T> invert(T x, uint8_t ccr) {
    return bit_xor<T>(x, -1, ccr);
}

// --- Sums and differences. x is the destination.

template <class T>
constexpr Flagged<T> add_with_carry(T x, T y, bool carry) {
    const uint64_t sum = uint64_t{x} + y + carry;
    const auto value = static_cast<T>(sum);
    const bool overflow = negative<T>((x ^ value) & (y ^ value));
    const unsigned carried = sum >> width<T> & 1 ? flag_c | flag_x : 0;
    return {value, static_cast<uint8_t>(sign_zero(value) | (overflow ? flag_v : 0) | carried)};
}
template <class T>
constexpr Flagged<T> subtract_with_borrow(T x, T y, bool borrow) {
    const uint64_t difference = uint64_t{x} - y - borrow;
    const auto value = static_cast<T>(difference);
    const bool overflow = negative<T>((x ^ y) & (x ^ value));
    const unsigned borrowed = difference >> width<T> & 1 ? flag_c | flag_x : 0;
    return {value, static_cast<uint8_t>(sign_zero(value) | (overflow ? flag_v : 0) | borrowed)};
}

template <class T>
constexpr Flagged<T> add(T x, T y, uint8_t) {
    return add_with_carry<T>(x, y, false);
}
template <class T>
constexpr Flagged<T> subtract(T x, T y, uint8_t) {
    return subtract_with_borrow<T>(x, y, false);
}
// Comparisons don't change the X flag.
template <class T>
constexpr uint8_t compare_flags(T x, T y, uint8_t ccr) {
    return (subtract_with_borrow<T>(x, y, false).ccr & ~flag_x) | (ccr & flag_x);
}

// ADDX, SUBX, NEGX and the decimal instructions process a long number piece by piece. Each piece can clear Z,
// but never sets it. Z therefore stays set only if the whole number is zero.
template <class T>
constexpr Flagged<T> piece(Flagged<T> result, uint8_t ccr) {
    if (result.value == 0) result.ccr = (result.ccr & ~flag_z) | (ccr & flag_z);
    return result;
}
template <class T>
constexpr Flagged<T> add_extended(T x, T y, uint8_t ccr) {
    return piece(add_with_carry<T>(x, y, ccr & flag_x), ccr);
}
template <class T>
constexpr Flagged<T> subtract_extended(T x, T y, uint8_t ccr) {
    return piece(subtract_with_borrow<T>(x, y, ccr & flag_x), ccr);
}

template <class T>
constexpr Flagged<T> negate(T x, uint8_t ccr) {
    return subtract<T>(0, x, ccr);
}
template <class T>
constexpr Flagged<T> negate_extended(T x, uint8_t ccr) {
    return subtract_extended<T>(0, x, ccr);
}

// --- Decimal arithmetic with two digits in a byte

constexpr Flagged<uint8_t> decimal_piece(unsigned result, bool overflow, bool carry, uint8_t ccr) {
    const auto value = static_cast<uint8_t>(result);
    const unsigned flags = sign_zero(value) | (overflow ? flag_v : 0) | (carry ? flag_c | flag_x : 0);
    return piece<uint8_t>({value, static_cast<uint8_t>(flags)}, ccr);
}
// V is set if the decimal correction changes bit 7 from 0 to 1.
constexpr Flagged<uint8_t> add_decimal(uint8_t x, uint8_t y, uint8_t ccr) {
    const unsigned sum = x + y + (ccr & flag_x ? 1 : 0);
    const bool low_carry = ((x ^ y ^ sum) & 0x10) || (sum & 0x0F) > 9, carry = sum > 0x99;
    const unsigned corrected = sum + (low_carry ? 0x06 : 0) + (carry ? 0x60 : 0);
    return decimal_piece(corrected, ~sum & corrected & 0x80, carry, ccr);
}
// V is set if the decimal correction changes bit 7 from 1 to 0.
constexpr Flagged<uint8_t> subtract_decimal(uint8_t x, uint8_t y, uint8_t ccr) {
    const int difference = x - y - (ccr & flag_x ? 1 : 0);
    const bool low_borrow = (x ^ y ^ difference) & 0x10;
    const int corrected = difference - (low_borrow ? 0x06 : 0) - (difference < 0 ? 0x60 : 0);
    return decimal_piece(corrected, difference & ~corrected & 0x80, corrected < 0, ccr);
}

// --- Shifts and rotations by 0 to 63 places

template <class T>
constexpr Flagged<T> shifted(T value, bool last_out, bool overflow, unsigned count, uint8_t ccr) {
    const unsigned carry = count == 0 ? ccr & flag_x : last_out ? flag_c | flag_x : 0;
    return {value, static_cast<uint8_t>(sign_zero(value) | (overflow ? flag_v : 0) | carry)};
}
template <class T>
constexpr Flagged<T> lsl(T value, unsigned count, uint8_t ccr) {
    const uint64_t wide = uint64_t{value} << count;
    return shifted(static_cast<T>(wide), wide >> width<T> & 1, false, count, ccr);
}
// V is set if the sign bit changes at any point during the shift. In this case, shifting the result back
// doesn't restore `value`.
template <class T>
constexpr Flagged<T> asl(T value, unsigned count, uint8_t ccr) {
    using Signed = std::make_signed_t<T>;
    Flagged<T> result = lsl(value, count, ccr);
    const int64_t back = int64_t{static_cast<Signed>(result.value)} >> count;
    if (back != static_cast<Signed>(value)) result.ccr |= flag_v;
    return result;
}
template <class T>
constexpr Flagged<T> lsr(T value, unsigned count, uint8_t ccr) {
    const uint64_t wide = uint64_t{value} << 1;
    return shifted(static_cast<T>(wide >> count >> 1), wide >> count & 1, false, count, ccr);
}
template <class T>
constexpr Flagged<T> asr(T value, unsigned count, uint8_t ccr) {
    const int64_t wide = int64_t{static_cast<std::make_signed_t<T>>(value)} * 2;
    return shifted(static_cast<T>(wide >> count >> 1), wide >> count & 1, false, count, ccr);
}

template <class T>
constexpr Flagged<T> rol(T value, unsigned count, uint8_t ccr) {
    const T result = std::rotl(value, static_cast<int>(count % width<T>));
    const unsigned carry = count != 0 && (result & 1) ? flag_c : 0;
    return {result, static_cast<uint8_t>(logic_flags(result, ccr) | carry)};
}
template <class T>
constexpr Flagged<T> ror(T value, unsigned count, uint8_t ccr) {
    const T result = std::rotr(value, static_cast<int>(count % width<T>));
    const unsigned carry = count != 0 && negative(result) ? flag_c : 0;
    return {result, static_cast<uint8_t>(logic_flags(result, ccr) | carry)};
}

// ROXL and ROXR rotate through X, as if X were an extra bit above the highest bit.
template <class T>
constexpr Flagged<T> roxl(T value, unsigned count, uint8_t ccr) {
    constexpr unsigned circle = width<T> + 1;
    const uint64_t wide = (ccr & flag_x ? uint64_t{1} << width<T> : 0) | value;
    const uint64_t turned = wide << count % circle | wide >> (circle - count % circle);
    const auto result = static_cast<T>(turned);
    const unsigned carry = turned >> width<T> & 1 ? flag_c | flag_x : 0;
    return {result, static_cast<uint8_t>(sign_zero(result) | carry)};
}
template <class T>
constexpr Flagged<T> roxr(T value, unsigned count, uint8_t ccr) {
    constexpr unsigned circle = width<T> + 1;
    return roxl(value, circle - count % circle, ccr);
}

}  // namespace ivra::m68k
