// Instructions for arithmetic, logic, shifts, single bits and decimal digits.
#pragma once

#include <bit>
#include <concepts>
#include <cstdint>

#include "machine/chips/tlcs90/tlcs90.h"

namespace ivra::tlcs90 {

// --- Flags. For a word, Z depends on both bytes, and all other flags depend on the high byte.

template <std::unsigned_integral T>
constexpr unsigned high_byte = 8 * sizeof(T) - 8;

// S is copied straight from bit 7 of the high byte, which works because flag_s is in that same
// position. Z looks at the whole value, so the word 0x0080 sets neither flag, while 0x8000 sets S.
template <std::unsigned_integral T>
unsigned sign_zero(T value) {
    return (value >> high_byte<T> & flag_s) | (value == 0 ? flag_z : 0);
}
// V doubles as the parity flag: it is set if the number of 1 bits is even. 0x03 sets it, 0x01
// doesn't, and 0 does.
inline unsigned parity(uint8_t value) {
    return std::popcount(value) & 1 ? 0 : flag_v;
}
inline unsigned sign_zero_parity(uint8_t value) {
    return sign_zero(value) | parity(value);
}
// Returns the chosen flags in their own bit positions, ready to be combined into a new set. Call
// it before set_flags replaces the values that are needed.
inline unsigned kept(Tlcs90Core& core, unsigned flags) {
    return core.regs.f() & flags;
}

// --- Two operands

template <std::unsigned_integral T>
T add_with_carry(Tlcs90Core& core, T x, T y, unsigned carry) {
    // The sum is wider than T, so the carry out of the top bit survives just above the result.
    // `carry` must be 0 or 1.
    const unsigned sum = x + y + carry;
    const auto result = static_cast<T>(sum);
    // x ^ y ^ sum has a 1 wherever a carry came into a bit. Bit 4 of the high byte therefore shows
    // the carry out of its low digit.
    const unsigned half_carry = (x ^ y ^ sum) >> high_byte<T> & flag_h;
    // Overflow means that both operands have the same sign and the sum has the other one. For
    // bytes, 0x7F + 0x01 = 0x80 gives 0x80 here, and the shift by 5 below moves it to the position
    // of V.
    const unsigned overflow = ((x ^ sum) & (y ^ sum)) >> high_byte<T> & 0x80;
    core.set_flags(sign_zero(result) | half_carry | overflow >> 5 | (sum >> 8 * sizeof(T) ? flags_cx : 0));
    return result;
}
template <std::unsigned_integral T>
T subtract_with_borrow(Tlcs90Core& core, T x, T y, unsigned borrow) {
    // If y + borrow is greater than x, this wraps around and fills all bits above T with ones.
    // 0x00 - 0x01 gives 0xFFFFFFFF, so the shift by the width of T below finds the borrow.
    const unsigned difference = x - y - borrow;
    const auto result = static_cast<T>(difference);
    const unsigned half_borrow = (x ^ y ^ difference) >> high_byte<T> & flag_h;
    // A subtraction can only overflow if the operands have different signs, and it did if the
    // result's sign differs from that of x. 0x80 - 0x01 = 0x7F sets V.
    const unsigned overflow = ((x ^ y) & (x ^ difference)) >> high_byte<T> & 0x80;
    core.set_flags(sign_zero(result) | half_borrow | overflow >> 5 | flag_n |
                   (difference >> 8 * sizeof(T) ? flags_cx : 0));
    return result;
}

template <std::unsigned_integral T>
T sum(Tlcs90Core& core, T x, T y) {
    return add_with_carry(core, x, y, 0);
}
// The kept flag is itself the number that is added, so this relies on flag_c being bit 0. The old
// C is read before add_with_carry replaces the flags.
template <std::unsigned_integral T>
T sum_and_carry(Tlcs90Core& core, T x, T y) {
    return add_with_carry(core, x, y, kept(core, flag_c));
}
template <std::unsigned_integral T>
T difference(Tlcs90Core& core, T x, T y) {
    return subtract_with_borrow(core, x, y, 0);
}
template <std::unsigned_integral T>
T difference_and_borrow(Tlcs90Core& core, T x, T y) {
    return subtract_with_borrow(core, x, y, kept(core, flag_c));
}
// Clears C, X and N, because they aren't among the new flags. V is the parity for a byte and 0 for
// a word. Callers name T explicitly, since x & y on small types has type int.
template <std::unsigned_integral T>
T logic(Tlcs90Core& core, T result, unsigned half_carry) {
    const unsigned even = sizeof(T) == 1 ? parity(static_cast<uint8_t>(result)) : 0;
    core.set_flags(sign_zero(result) | even | half_carry);
    return result;
}
template <std::unsigned_integral T>
T and_(Tlcs90Core& core, T x, T y) {
    return logic<T>(core, x & y, flag_h);
}
template <std::unsigned_integral T>
T xor_(Tlcs90Core& core, T x, T y) {
    return logic<T>(core, x ^ y, 0);
}
template <std::unsigned_integral T>
T or_(Tlcs90Core& core, T x, T y) {
    return logic<T>(core, x | y, 0);
}

// The operation sets the flags itself and returns the result, which then replaces the first
// operand.
template <std::unsigned_integral T, T (*operation)(Tlcs90Core&, T, T)>
void combine(Tlcs90Core& core, const Tlcs90Decoded& in) {
    core.store<T>(in.first, operation(core, core.load<T>(in.first), core.load<T>(in.second)));
}
// Subtracts only for the flags. The result is dropped and neither operand is written.
template <std::unsigned_integral T>
void compare(Tlcs90Core& core, const Tlcs90Decoded& in) {
    difference<T>(core, core.load<T>(in.first), core.load<T>(in.second));
}
// S, Z and V don't change if the second operand is a pair of registers.
template <std::unsigned_integral T>
void add(Tlcs90Core& core, const Tlcs90Decoded& in) {
    // S, Z and V have to be saved here, because combine() overwrites them. Afterwards they are
    // merged with the new H, N, C and X.
    const unsigned pair_keeps = flag_s | flag_z | flag_v, old = kept(core, pair_keeps);
    combine<T, sum<T>>(core, in);
    if (in.second.kind == Tlcs90Operand::Kind::Pair) core.set_flags(kept(core, ~pair_keeps) | old);
}

// MUL sets HL to L times a byte. DIV divides HL by a byte, and puts the quotient in L and the remainder in H.
inline void mul(Tlcs90Core& core, const Tlcs90Decoded& in) {
    // The largest product, 255 * 255 = 65025, still fits in HL. No flags change.
    core.regs.hl = (core.regs.hl & 0xFF) * core.load<uint8_t>(in.second);
}
inline void div(Tlcs90Core& core, const Tlcs90Decoded& in) {
    const uint16_t dividend = core.regs.hl;
    const uint8_t divisor = core.load<uint8_t>(in.second);
    // A quotient above 0xFF sets V and loses its upper bits: 0x1234 / 2 = 0x91A leaves 0x1A in L.
    // Division by zero takes the same path through the added 0x100: with HL = 0x1234, L becomes
    // 0xED (H inverted), H becomes 0x34, and V is set.
    const unsigned quotient = divisor != 0 ? dividend / divisor : 0x100 | (~dividend >> 8 & 0xFF);
    const unsigned remainder = divisor != 0 ? dividend % divisor : dividend & 0xFF;
    core.regs.hl = static_cast<uint16_t>(remainder << 8 | (quotient & 0xFF));
    core.set_flags(kept(core, ~flag_v) | (quotient > 0xFF ? flag_v : 0));
}

// --- Counting

template <std::unsigned_integral T, int step>
void count(Tlcs90Core& core, const Tlcs90Decoded& in) {
    // The only result that means signed overflow: for bytes, 0x80 when counting up from 0x7F, and
    // 0x7F when counting down from 0x80.
    constexpr T after_overflow = (1 << (8 * sizeof(T) - 1)) - (step < 0 ? 1 : 0);
    const T value = core.load<T>(in.first), result = value + step;
    // C is carried over unchanged. A step of one flips bit 4 only if it carries or borrows across
    // the low digit, as in 0x0F to 0x10, so comparing old and new values gives H.
    core.set_flags(kept(core, flag_c) | sign_zero(result) | ((value ^ result) >> high_byte<T> & flag_h) |
                   (result == after_overflow ? flag_v : 0) | (step < 0 ? flag_n : 0) |
                   (result == 0 ? flag_x : 0));
    core.store(in.first, result);
}
// INCX and DECX do nothing unless X is set. INC and DEC set X if their result is 0. So programs use INC for
// the lowest byte of a long number, and then INCX for each higher byte.
template <int step>
void count_if_extended(Tlcs90Core& core, const Tlcs90Decoded& in) {
    // Counting up 0x00FF: INC turns the low byte into 0 and sets X, then INCX makes the high byte
    // 1 and clears X. If X is clear it stays clear, so further INCX instructions are skipped too.
    if (kept(core, flag_x))
        count<uint8_t, step>(core, in);
    else
        core.states = in.states_when_not;
}
template <int step>
void count_pair(Tlcs90Core& core, const Tlcs90Decoded& in) {
    // Changes the pair in place and wraps at 16 bits, so 0xFFFF + 1 gives 0 and sets X. All other
    // flags are kept.
    const uint16_t result = core.regs.pair(in.first.value) += step;
    core.set_flags(kept(core, ~flag_x) | (result == 0 ? flag_x : 0));
}

// --- Rotations and shifts

struct Shifted {
    // May have a bit left over above bit 7 after a shift to the left. The users of this struct cut
    // it off with a cast.
    unsigned value;
    bool carry;
};
// `carry` is the bit that is shifted in.
inline Shifted rl(uint8_t value, unsigned carry) {
    return {value << 1 | carry, (value & 0x80) != 0};
}
inline Shifted rr(uint8_t value, unsigned carry) {
    return {value >> 1 | carry << 7, (value & 1) != 0};
}
// The second parameter is unused, but gives all these functions the same signature, so that
// shift() and shift_a() can take any of them. 0x81 becomes 0x03 with carry.
inline Shifted rlc(uint8_t value, unsigned) {
    return rl(value, value >> 7);
}
inline Shifted rrc(uint8_t value, unsigned) {
    return rr(value, value & 1);
}
inline Shifted sla(uint8_t value, unsigned) {
    return rl(value, 0);
}
// Shifts a copy of bit 7 back in, which keeps the sign: 0x82 becomes 0xC1, where srl gives 0x41.
inline Shifted sra(uint8_t value, unsigned) {
    return rr(value, value >> 7);
}
inline Shifted srl(uint8_t value, unsigned) {
    return rr(value, 0);
}

template <auto operation>
void shift(Tlcs90Core& core, const Tlcs90Decoded& in) {
    // The old C is read here, before set_flags replaces it, because rl and rr shift it in.
    const Shifted shifted = operation(core.load<uint8_t>(in.first), kept(core, flag_c));
    const auto result = static_cast<uint8_t>(shifted.value);
    core.set_flags(sign_zero_parity(result) | (shifted.carry ? flags_cx : 0));
    core.store(in.first, result);
}
// The short forms for A, such as RLCA, leave S, Z and V alone.
template <auto operation>
void shift_a(Tlcs90Core& core, const Tlcs90Decoded&) {
    const Shifted shifted = operation(core.regs.a(), kept(core, flag_c));
    core.regs.a() = static_cast<uint8_t>(shifted.value);
    core.set_flags(kept(core, flag_s | flag_z | flag_v) | (shifted.carry ? flags_cx : 0));
}

// --- Single bits

inline uint8_t mask(const Tlcs90Decoded& in) {
    // The first operand is a bit number, not a place to load from. It must be from 0 to 7, or the
    // cast leaves no bit.
    return static_cast<uint8_t>(1 << in.first.value);
}
// Z and V are both set if the bit is 0. S can only be set when bit 7 is tested. Returns the whole
// byte, so that tset() doesn't have to load it a second time.
inline uint8_t test(Tlcs90Core& core, const Tlcs90Decoded& in) {
    const uint8_t value = core.load<uint8_t>(in.second);
    const uint8_t tested = value & mask(in);
    core.set_flags(kept(core, flag_c) | flag_h | sign_zero(tested) | (tested == 0 ? flag_v : 0));
    return value;
}
inline void test_bit(Tlcs90Core& core, const Tlcs90Decoded& in) {
    test(core, in);
}
// The flags describe the bit as it was before it is set.
inline void tset(Tlcs90Core& core, const Tlcs90Decoded& in) {
    core.store<uint8_t>(in.second, test(core, in) | mask(in));
}
inline void set(Tlcs90Core& core, const Tlcs90Decoded& in) {
    core.store<uint8_t>(in.second, core.load<uint8_t>(in.second) | mask(in));
}
inline void res(Tlcs90Core& core, const Tlcs90Decoded& in) {
    core.store<uint8_t>(in.second, core.load<uint8_t>(in.second) & ~mask(in));
}

// --- A and the flags

inline void neg(Tlcs90Core& core, const Tlcs90Decoded&) {
    core.regs.a() = difference<uint8_t>(core, 0, core.regs.a());
}
inline void cpl(Tlcs90Core& core, const Tlcs90Decoded&) {
    core.regs.a() = ~core.regs.a();
    core.set_flags(kept(core, 0xFF) | flag_h | flag_n);
}
inline void daa(Tlcs90Core& core, const Tlcs90Decoded&) {
    const uint8_t old = core.regs.a(), low_digit = old & 0x0F;
    const bool subtracted = kept(core, flag_n), half_carry = kept(core, flag_h);
    // Uses A before the correction. For 0x9A both digits need correcting: 0x9A + 0x66 wraps to
    // 0x00 and sets C. A carry that was already set stays set.
    const bool carry = kept(core, flag_c) || old > 0x99;
    // After 0x15 + 0x27 = 0x3C, the low digit is above 9, so adding 6 gives 0x42. After 0x42 -
    // 0x15 = 0x2D, H is set, so subtracting 6 gives 0x27.
    const uint8_t correction = (half_carry || low_digit > 9 ? 0x06 : 0) | (carry ? 0x60 : 0);
    core.regs.a() = subtracted ? old - correction : old + correction;
    const bool new_half_carry = subtracted ? half_carry && low_digit < 6 : low_digit > 9;
    core.set_flags(sign_zero_parity(core.regs.a()) | (new_half_carry ? flag_h : 0) |
                   (subtracted ? flag_n : 0) | (carry ? flags_cx : 0));
}
// Rotates three digits by one place: the low digit of A, and the two digits of the byte in memory.
template <bool left>
void rotate_digits(Tlcs90Core& core, const Tlcs90Decoded& in) {
    uint8_t& a = core.regs.a();
    const uint8_t value = core.load<uint8_t>(in.first);
    // Memory is written first because it needs the old low digit of A. With A = 0x12 and 0x34 in
    // memory, left gives A = 0x13 and 0x42, and right gives A = 0x14 and 0x23.
    core.store<uint8_t>(in.first, left ? value << 4 | (a & 0x0F) : a << 4 | value >> 4);
    a = (a & 0xF0) | (left ? value >> 4 : value & 0x0F);
    // S, Z and V depend on all of A, including its high digit, which didn't move.
    core.set_flags(kept(core, flag_c) | sign_zero_parity(a));
}

// H and N are cleared along with C and X.
inline void rcf(Tlcs90Core& core, const Tlcs90Decoded&) {
    core.set_flags(kept(core, flag_s | flag_z | flag_v));
}
inline void scf(Tlcs90Core& core, const Tlcs90Decoded&) {
    core.set_flags(kept(core, flag_s | flag_z | flag_v) | flags_cx);
}
inline void ccf(Tlcs90Core& core, const Tlcs90Decoded&) {
    const unsigned others = kept(core, ~(flags_cx | flag_h));
    // H receives the old C, while C and X both become its inverse. N keeps its value, unlike in
    // rcf() and scf().
    core.set_flags(others | (kept(core, flag_c) ? flag_h : flags_cx));
}

}  // namespace ivra::tlcs90
