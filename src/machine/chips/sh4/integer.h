// Instructions of the integer unit. They are in a header so that the interpreter's loop can inline them.
#pragma once

#include <bit>

#include "machine/chips/sh4/sh4.h"

namespace ivra::sh4 {

// --- Register to register

using Unary = uint32_t (*)(uint32_t n);
using Binary = uint32_t (*)(uint32_t n, uint32_t m);
using Test = bool (*)(uint32_t n, uint32_t m);

// The operation is a template argument rather than a stored pointer, so each instruction gets its
// own function and the small constexpr helper can be inlined into it.
template <Unary result>
Sh4Flow on_n(Sh4Core& core, const Sh4Op& op) {
    core.regs.r[op.n] = result(core.regs.r[op.n]);
    return Sh4Flow::Next;
}

// Both registers are read before the write, so n and m may name the same register. Operations such
// as copy, neg and the extensions ignore their first argument, which lets them share this
// template.
template <Binary result>
Sh4Flow on_n_and_m(Sh4Core& core, const Sh4Op& op) {
    core.regs.r[op.n] = result(core.regs.r[op.n], core.regs.r[op.m]);
    return Sh4Flow::Next;
}

// Instructions without an operand n work on R0.
template <Binary result>
Sh4Flow on_n_and_imm(Sh4Core& core, const Sh4Op& op) {
    core.regs.r[op.n] = result(core.regs.r[op.n], op.imm);
    return Sh4Flow::Next;
}

// The bool becomes 0 or 1 in T. Other instructions rely on T holding nothing else: addc adds it,
// rotcl ORs it into bit 0 and rotcr shifts it up to bit 31.
template <Test test>
Sh4Flow compare(Sh4Core& core, const Sh4Op& op) {
    core.regs.t = test(core.regs.r[op.n], core.regs.r[op.m]);
    return Sh4Flow::Next;
}

// The immediate is compared as it stands, so any sign extension must already have been done when
// op was filled in.
template <Test test>
Sh4Flow compare_imm(Sh4Core& core, const Sh4Op& op) {
    core.regs.t = test(core.regs.r[op.n], op.imm);
    return Sh4Flow::Next;
}

constexpr uint32_t copy(uint32_t, uint32_t m) {
    return m;
}
constexpr uint32_t add(uint32_t n, uint32_t m) {
    return n + m;
}
constexpr uint32_t sub(uint32_t n, uint32_t m) {
    return n - m;
}
constexpr uint32_t neg(uint32_t, uint32_t m) {
    return 0 - m;
}
constexpr uint32_t and_(uint32_t n, uint32_t m) {
    return n & m;
}
constexpr uint32_t or_(uint32_t n, uint32_t m) {
    return n | m;
}
constexpr uint32_t xor_(uint32_t n, uint32_t m) {
    return n ^ m;
}
constexpr uint32_t not_(uint32_t, uint32_t m) {
    return ~m;
}
// Swaps the two low bytes and keeps the upper half: 0x12345678 becomes 0x12347856.
constexpr uint32_t swap_b(uint32_t, uint32_t m) {
    return (m & 0xFFFF0000) | (m & 0xFF) << 8 | (m >> 8 & 0xFF);
}
constexpr uint32_t swap_w(uint32_t, uint32_t m) {
    return m << 16 | m >> 16;
}
// Takes the middle 32 bits of the 64-bit value m:n. With n = 0x11112222 and m = 0x33334444 the
// result is 0x44441111.
constexpr uint32_t xtrct(uint32_t n, uint32_t m) {
    return n >> 16 | m << 16;
}
// The cast to a signed type makes the widening copy the sign bit: 0x80 becomes 0xFFFFFF80, while
// extu_b would give 0x00000080.
constexpr uint32_t exts_b(uint32_t, uint32_t m) {
    return static_cast<uint32_t>(static_cast<int8_t>(m));
}
constexpr uint32_t exts_w(uint32_t, uint32_t m) {
    return static_cast<uint32_t>(static_cast<int16_t>(m));
}
constexpr uint32_t extu_b(uint32_t, uint32_t m) {
    return m & 0xFF;
}
constexpr uint32_t extu_w(uint32_t, uint32_t m) {
    return m & 0xFFFF;
}

template <unsigned count>
constexpr uint32_t shift_left(uint32_t n) {
    return n << count;
}
template <unsigned count>
constexpr uint32_t shift_right(uint32_t n) {
    return n >> count;
}

// A negative count shifts right: -1 by one place, and -32 by 32 places.
constexpr uint32_t shad(uint32_t n, uint32_t m) {
    if (static_cast<int32_t>(m) >= 0) return n << (m & 31);
    // For a negative m, ~m & 31 is the count minus one, so the shift is split in two. With m = -1
    // it is 0 + 1 places, and with m = -32 it is 31 + 1. A single shift by 32 would be undefined
    // in C++. The signed cast copies the sign bit in, so -32 leaves 0 or 0xFFFFFFFF.
    return static_cast<uint32_t>(static_cast<int32_t>(n) >> (~m & 31) >> 1);
}
// Counts work as in shad, but zeros are shifted in from the left, so a count of -32 gives 0.
constexpr uint32_t shld(uint32_t n, uint32_t m) {
    return static_cast<int32_t>(m) >= 0 ? n << (m & 31) : n >> (~m & 31) >> 1;
}

constexpr bool eq(uint32_t n, uint32_t m) {
    return n == m;
}
// hs and hi compare unsigned values, ge and gt signed ones. For n = 0xFFFFFFFF and m = 1, hi is
// true but gt is false, because n then counts as -1.
constexpr bool hs(uint32_t n, uint32_t m) {
    return n >= m;
}
constexpr bool hi(uint32_t n, uint32_t m) {
    return n > m;
}
constexpr bool ge(uint32_t n, uint32_t m) {
    return static_cast<int32_t>(n) >= static_cast<int32_t>(m);
}
constexpr bool gt(uint32_t n, uint32_t m) {
    return static_cast<int32_t>(n) > static_cast<int32_t>(m);
}
constexpr bool no_common_bits(uint32_t n, uint32_t m) {
    return (n & m) == 0;
}
// A byte of the XOR is zero exactly where both operands have the same byte. 0x11223344 and
// 0x99223355 give 0x88000011, whose zero bytes make the result true.
constexpr bool same_byte(uint32_t n, uint32_t m) {
    const uint32_t x = n ^ m;
    return !(x & 0xFF) || !(x & 0xFF00) || !(x & 0xFF0000) || !(x & 0xFF000000);
}

// --- Arithmetic with T

inline Sh4Flow addc(Sh4Core& core, const Sh4Op& op) {
    // Widening the first operand makes the whole sum 64 bits, so the carry lands in bit 32.
    // 0xFFFFFFFF + 0 + 1 leaves 0 in the register and 1 in T. The largest sum is below 2^33, so T
    // stays 0 or 1.
    const uint64_t sum = uint64_t{core.regs.r[op.n]} + core.regs.r[op.m] + core.regs.t;
    core.regs.r[op.n] = static_cast<uint32_t>(sum);
    core.regs.t = static_cast<uint32_t>(sum >> 32);
    return Sh4Flow::Next;
}

inline Sh4Flow subc(Sh4Core& core, const Sh4Op& op) {
    const uint64_t difference = uint64_t{core.regs.r[op.n]} - core.regs.r[op.m] - core.regs.t;
    core.regs.r[op.n] = static_cast<uint32_t>(difference);
    // A borrow makes the 64-bit difference wrap, which sets all its upper bits. Bit 32 alone is
    // kept so that T is 1 and not 0xFFFFFFFF.
    core.regs.t = difference >> 32 & 1;
    return Sh4Flow::Next;
}

// Works like subc with a zero in place of Rn, so T ends up 0 only if both Rm and the old T were 0.
// This allows a negation to continue from a low word into a higher one.
inline Sh4Flow negc(Sh4Core& core, const Sh4Op& op) {
    const uint64_t difference = uint64_t{0} - core.regs.r[op.m] - core.regs.t;
    core.regs.r[op.n] = static_cast<uint32_t>(difference);
    core.regs.t = difference >> 32 & 1;
    return Sh4Flow::Next;
}

inline Sh4Flow addv(Sh4Core& core, const Sh4Op& op) {
    int32_t sum;
    // The builtin stores the wrapped sum even if it overflows, so the register gets the usual
    // 32-bit result and T only reports the signed overflow. 0x7FFFFFFF + 1 gives 0x80000000 and T
    // = 1.
    core.regs.t = __builtin_add_overflow(static_cast<int32_t>(core.regs.r[op.n]),
                                         static_cast<int32_t>(core.regs.r[op.m]), &sum);
    core.regs.r[op.n] = static_cast<uint32_t>(sum);
    return Sh4Flow::Next;
}

inline Sh4Flow subv(Sh4Core& core, const Sh4Op& op) {
    int32_t difference;
    core.regs.t = __builtin_sub_overflow(static_cast<int32_t>(core.regs.r[op.n]),
                                         static_cast<int32_t>(core.regs.r[op.m]), &difference);
    core.regs.r[op.n] = static_cast<uint32_t>(difference);
    return Sh4Flow::Next;
}

// A register that starts at 0 wraps to 0xFFFFFFFF and leaves T at 0, so a loop counting down from
// 0 would run 2^32 times.
inline Sh4Flow dt(Sh4Core& core, const Sh4Op& op) {
    core.regs.t = --core.regs.r[op.n] == 0;
    return Sh4Flow::Next;
}

inline Sh4Flow movt(Sh4Core& core, const Sh4Op& op) {
    core.regs.r[op.n] = core.regs.t;
    return Sh4Flow::Next;
}

inline Sh4Flow cmp_pz(Sh4Core& core, const Sh4Op& op) {
    core.regs.t = static_cast<int32_t>(core.regs.r[op.n]) >= 0;
    return Sh4Flow::Next;
}

inline Sh4Flow cmp_pl(Sh4Core& core, const Sh4Op& op) {
    core.regs.t = static_cast<int32_t>(core.regs.r[op.n]) > 0;
    return Sh4Flow::Next;
}

// --- Shifts and rotations by one, through T

inline Sh4Flow shll(Sh4Core& core, const Sh4Op& op) {
    // T must take the outgoing bit before the shift discards it. The same order matters in shlr
    // and shar.
    core.regs.t = core.regs.r[op.n] >> 31;
    core.regs.r[op.n] <<= 1;
    return Sh4Flow::Next;
}

inline Sh4Flow shlr(Sh4Core& core, const Sh4Op& op) {
    core.regs.t = core.regs.r[op.n] & 1;
    core.regs.r[op.n] >>= 1;
    return Sh4Flow::Next;
}

inline Sh4Flow shar(Sh4Core& core, const Sh4Op& op) {
    core.regs.t = core.regs.r[op.n] & 1;
    core.regs.r[op.n] = static_cast<uint32_t>(static_cast<int32_t>(core.regs.r[op.n]) >> 1);
    return Sh4Flow::Next;
}

inline Sh4Flow rotl(Sh4Core& core, const Sh4Op& op) {
    core.regs.r[op.n] = std::rotl(core.regs.r[op.n], 1);
    // After the rotation the bit that left at the top is bit 0, so T can be read from the result.
    // In rotr it is bit 31 for the same reason.
    core.regs.t = core.regs.r[op.n] & 1;
    return Sh4Flow::Next;
}

inline Sh4Flow rotr(Sh4Core& core, const Sh4Op& op) {
    core.regs.r[op.n] = std::rotr(core.regs.r[op.n], 1);
    core.regs.t = core.regs.r[op.n] >> 31;
    return Sh4Flow::Next;
}

// Rotates 33 bits, with T as the extra one. The old value is kept because the old T has to enter
// the register before the outgoing bit replaces it.
inline Sh4Flow rotcl(Sh4Core& core, const Sh4Op& op) {
    const uint32_t old = core.regs.r[op.n];
    core.regs.r[op.n] = old << 1 | core.regs.t;
    core.regs.t = old >> 31;
    return Sh4Flow::Next;
}

inline Sh4Flow rotcr(Sh4Core& core, const Sh4Op& op) {
    const uint32_t old = core.regs.r[op.n];
    core.regs.r[op.n] = old >> 1 | core.regs.t << 31;
    core.regs.t = old & 1;
    return Sh4Flow::Next;
}

// --- Multiplication and division

inline void set_mac(Sh4Core& core, uint64_t value) {
    core.regs.macl = static_cast<uint32_t>(value);
    core.regs.mach = static_cast<uint32_t>(value >> 32);
}

// Both operands are reinterpreted as signed, and one is widened first so that the multiplication
// is done in 64 bits. 0xFFFFFFFF times 2 is -2, or 0xFFFFFFFFFFFFFFFE. The largest magnitude,
// 2^62, fits.
inline uint64_t signed_product(uint32_t a, uint32_t b) {
    return static_cast<uint64_t>(int64_t{static_cast<int32_t>(a)} * static_cast<int32_t>(b));
}

inline Sh4Flow mul_l(Sh4Core& core, const Sh4Op& op) {
    // The low 32 bits of a product are the same for signed and unsigned operands, so one
    // instruction serves both. MACH keeps its value.
    core.regs.macl = core.regs.r[op.n] * core.regs.r[op.m];
    return Sh4Flow::Next;
}

inline Sh4Flow muls_w(Sh4Core& core, const Sh4Op& op) {
    // Multiplying the sign-extended values as unsigned avoids signed arithmetic and yields the
    // same low 32 bits: 0xFFFFFFFE * 3 is 0xFFFFFFFA, or -6. MACH is not touched.
    core.regs.macl = exts_w(0, core.regs.r[op.n]) * exts_w(0, core.regs.r[op.m]);
    return Sh4Flow::Next;
}

inline Sh4Flow mulu_w(Sh4Core& core, const Sh4Op& op) {
    core.regs.macl = (core.regs.r[op.n] & 0xFFFF) * (core.regs.r[op.m] & 0xFFFF);
    return Sh4Flow::Next;
}

inline Sh4Flow dmuls(Sh4Core& core, const Sh4Op& op) {
    set_mac(core, signed_product(core.regs.r[op.n], core.regs.r[op.m]));
    return Sh4Flow::Next;
}

inline Sh4Flow dmulu(Sh4Core& core, const Sh4Op& op) {
    set_mac(core, uint64_t{core.regs.r[op.n]} * core.regs.r[op.m]);
    return Sh4Flow::Next;
}

inline Sh4Flow clrmac(Sh4Core& core, const Sh4Op&) {
    set_mac(core, 0);
    return Sh4Flow::Next;
}

// Replaces M and Q in SR and sets T to whether they differ. For div0s this is the sign of the
// quotient. div1 needs the opposite and flips T afterwards.
inline void set_mq(Sh4Core& core, bool m, bool q) {
    core.regs.sr = (core.regs.sr & ~(sr_m | sr_q)) | (m ? sr_m : 0) | (q ? sr_q : 0);
    core.regs.t = m != q;
}

inline Sh4Flow div0s(Sh4Core& core, const Sh4Op& op) {
    set_mq(core, core.regs.r[op.m] >> 31, core.regs.r[op.n] >> 31);
    return Sh4Flow::Next;
}

inline Sh4Flow div0u(Sh4Core& core, const Sh4Op&) {
    set_mq(core, false, false);
    return Sh4Flow::Next;
}

// Calculates one bit of a quotient. M is the sign of the divisor, and Q is the sign of the remainder.
inline Sh4Flow div1(Sh4Core& core, const Sh4Op& op) {
    const bool m = core.regs.sr & sr_m;
    const bool q = core.regs.sr & sr_q;
    const uint32_t divisor = core.regs.r[op.m];
    const uint32_t old = core.regs.r[op.n];
    // T brings in the next bit of the dividend, so the code that runs this instruction has to
    // shift that bit into T between steps, usually with ROTCL on the low word.
    const uint32_t shifted = old << 1 | core.regs.t;
    // This is non-restoring division: a remainder that went past zero is not repaired, and the
    // next step adds the divisor instead of subtracting it. Dividing binary 11 by 3 with M = 0 and
    // a remainder of 0, the first step gives 1 - 3 = -2, Q = 1 and T = 0. The second shifts in 1
    // to get -3, adds 3 and gives 0, Q = 0 and T = 1. The quotient bits are 01.
    const uint32_t rest = q == m ? shifted - divisor : shifted + divisor;
    // Unsigned wraparound shows the borrow of the subtraction or the carry of the addition.
    const bool carry = q == m ? rest > shifted : rest < shifted;
    core.regs.r[op.n] = rest;
    // The bit shifted out of the old remainder is the 33rd bit of the calculation. Combined with
    // the carry and M it gives the new Q, which decides whether the next step adds or subtracts.
    set_mq(core, m, (old >> 31 != 0) ^ carry ^ m);
    // set_mq left T as M != Q, but the quotient bit is 1 when they are equal.
    core.regs.t ^= 1;
    return Sh4Flow::Next;
}

// --- Loads and stores. A load always writes to its register, even if it returns Stop.

template <class T>
Sh4Flow load_to(Sh4Core& core, uint32_t& to, uint32_t address) {
    const auto [value, flow] = core.load<T>(address);
    // The type T decides the extension: an int8_t of 0x80 becomes 0xFFFFFF80. The braces reject
    // types that int32_t can't hold, so 32-bit loads use int32_t and not uint32_t.
    to = static_cast<uint32_t>(int32_t{value});
    return flow;
}

template <class T>
Sh4Flow load_at_m(Sh4Core& core, const Sh4Op& op) {
    return load_to<T>(core, core.regs.r[op.n], core.regs.r[op.m]);
}
template <class T>
Sh4Flow load_at_m_inc(Sh4Core& core, const Sh4Op& op) {
    const uint32_t address = core.regs.r[op.m];
    // The increment comes before the load writes its result, so if n and m are the same register
    // the loaded value wins and the increment is lost.
    core.regs.r[op.m] += sizeof(T);
    return load_to<T>(core, core.regs.r[op.n], address);
}
template <class T>
Sh4Flow load_at_r0_m(Sh4Core& core, const Sh4Op& op) {
    return load_to<T>(core, core.regs.r[op.n], core.regs.r[0] + core.regs.r[op.m]);
}
template <class T>
Sh4Flow load_at_m_disp(Sh4Core& core, const Sh4Op& op) {
    // The displacement is added as a byte offset, without scaling by sizeof(T), so op.imm must
    // already be scaled.
    return load_to<T>(core, core.regs.r[op.n], core.regs.r[op.m] + op.imm);
}
template <class T>
Sh4Flow load_at_gbr(Sh4Core& core, const Sh4Op& op) {
    return load_to<T>(core, core.regs.r[0], core.regs.gbr + op.imm);
}
template <class T>
Sh4Flow load_at_imm(Sh4Core& core, const Sh4Op& op) {
    return load_to<T>(core, core.regs.r[op.n], op.imm);
}

template <class T>
Sh4Flow store_at_n(Sh4Core& core, const Sh4Op& op) {
    return core.store<T>(core.regs.r[op.n], static_cast<T>(core.regs.r[op.m]));
}
template <class T>
Sh4Flow store_at_n_dec(Sh4Core& core, const Sh4Op& op) {
    // The value is read before the decrement, so storing a register through itself writes its
    // original value. The decrement remains even if the store doesn't return Next.
    const auto value = static_cast<T>(core.regs.r[op.m]);
    core.regs.r[op.n] -= sizeof(T);
    return core.store<T>(core.regs.r[op.n], value);
}
template <class T>
Sh4Flow store_at_r0_n(Sh4Core& core, const Sh4Op& op) {
    return core.store<T>(core.regs.r[0] + core.regs.r[op.n], static_cast<T>(core.regs.r[op.m]));
}
template <class T>
Sh4Flow store_r0_at_m(Sh4Core& core, const Sh4Op& op) {
    return core.store<T>(core.regs.r[op.m] + op.imm, static_cast<T>(core.regs.r[0]));
}
template <class T>
Sh4Flow store_at_n_disp(Sh4Core& core, const Sh4Op& op) {
    return core.store<T>(core.regs.r[op.n] + op.imm, static_cast<T>(core.regs.r[op.m]));
}
template <class T>
Sh4Flow store_at_gbr(Sh4Core& core, const Sh4Op& op) {
    return core.store<T>(core.regs.gbr + op.imm, static_cast<T>(core.regs.r[0]));
}
inline Sh4Flow movca(Sh4Core& core, const Sh4Op& op) {
    return core.store<uint32_t>(core.regs.r[op.n], core.regs.r[0]);
}

// Merges the outcomes of two accesses: the first one that isn't Next wins. Both arguments are
// evaluated before the call, so a load that returns Stop doesn't prevent the store after it.
constexpr Sh4Flow both(Sh4Flow a, Sh4Flow b) {
    return a == Sh4Flow::Next ? b : a;
}

// Combines the byte at @(R0,GBR) with an immediate. Reading and writing the byte are two accesses.
template <Binary result>
Sh4Flow change_byte(Sh4Core& core, const Sh4Op& op) {
    const uint32_t address = core.regs.r[0] + core.regs.gbr;
    const auto [byte, flow] = core.load<uint8_t>(address);
    return both(flow, core.store<uint8_t>(address, static_cast<uint8_t>(result(byte, op.imm))));
}

inline Sh4Flow tst_b(Sh4Core& core, const Sh4Op& op) {
    const auto [byte, flow] = core.load<uint8_t>(core.regs.r[0] + core.regs.gbr);
    core.regs.t = (byte & op.imm) == 0;
    return flow;
}

inline Sh4Flow tas_b(Sh4Core& core, const Sh4Op& op) {
    const uint32_t address = core.regs.r[op.n];
    const auto [byte, flow] = core.load<uint8_t>(address);
    // T reports the byte as it was before bit 7 is set, so T = 1 means that the caller found it
    // clear and has taken it.
    core.regs.t = byte == 0;
    return both(flow, core.store<uint8_t>(address, byte | 0x80));
}

// The callers unpack this with structured bindings, so the order of the fields matters.
template <class T>
struct MacOperands {
    T n;
    T m;
    Sh4Flow flow;
};
template <class T>
MacOperands<T> load_mac_operands(Sh4Core& core, const Sh4Op& op) {
    const auto n = core.load<T>(core.regs.r[op.n]);
    // Rn is advanced before Rm is read. If both are the same register, the operands come from two
    // consecutive addresses and the register moves by twice the size of T.
    core.regs.r[op.n] += sizeof(T);
    const auto m = core.load<T>(core.regs.r[op.m]);
    core.regs.r[op.m] += sizeof(T);
    return {n.value, m.value, both(n.flow, m.flow)};
}

inline uint64_t mac(const Sh4Core& core) {
    // MACH has to be widened before the shift, since shifting a 32-bit value by 32 places is
    // undefined.
    return uint64_t{core.regs.mach} << 32 | core.regs.macl;
}

inline Sh4Flow mac_l(Sh4Core& core, const Sh4Op& op) {
    const auto [n, m, flow] = load_mac_operands<uint32_t>(core, op);
    if (core.regs.sr & sr_s) core.fatal("MAC.L with S set is not implemented", core.regs.pc);
    // The accumulator is a 64-bit sum that wraps; adding a negative product as unsigned gives the
    // same bits as a signed addition.
    set_mac(core, mac(core) + signed_product(n, m));
    return flow;
}

inline Sh4Flow mac_w(Sh4Core& core, const Sh4Op& op) {
    const auto [n, m, flow] = load_mac_operands<int16_t>(core, op);
    // The operands are signed 16-bit values, so the product is at most 2^30 in magnitude and can't
    // overflow an int.
    const int32_t product = n * m;
    if (core.regs.sr & sr_s) {
        const auto macl = static_cast<int32_t>(core.regs.macl);
        int32_t sum;
        // An addition overflows only if both operands have the same sign, so the sign of the
        // product tells which limit to use. 0x7FFFFFFF + 1 stays at 0x7FFFFFFF.
        if (__builtin_add_overflow(macl, product, &sum)) sum = product < 0 ? INT32_MIN : INT32_MAX;
        core.regs.macl = static_cast<uint32_t>(sum);
    } else {
        // The product is sign-extended to 64 bits first, so that a product of -1 subtracts 1 from
        // the whole of MACH:MACL instead of adding 0xFFFFFFFF.
        set_mac(core, mac(core) + static_cast<uint64_t>(int64_t{product}));
    }
    return flow;
}

// --- Branches. op.imm is the target's address, unless the target depends on a register.

inline Sh4Flow bra(Sh4Core& core, const Sh4Op& op) {
    core.regs.pc = op.imm;
    return Sh4Flow::SlotJump;
}

inline Sh4Flow bsr(Sh4Core& core, const Sh4Op& op) {
    // While an instruction executes, pc is its own address. Instructions take two bytes, so + 4
    // skips the branch and its delay slot: a BSR at 0x1000 returns to 0x1004. PR must be set
    // before pc is overwritten.
    core.regs.pr = core.regs.pc + 4;
    core.regs.pc = op.imm;
    return Sh4Flow::SlotJump;
}

inline Sh4Flow braf(Sh4Core& core, const Sh4Op& op) {
    // The offset counts from the instruction after the delay slot: at 0x1000 with 0x20 in Rn the
    // target is 0x1024.
    core.regs.pc += 4 + core.regs.r[op.n];
    return Sh4Flow::SlotJump;
}

inline Sh4Flow bsrf(Sh4Core& core, const Sh4Op& op) {
    core.regs.pr = core.regs.pc + 4;
    core.regs.pc = core.regs.pr + core.regs.r[op.n];
    return Sh4Flow::SlotJump;
}

inline Sh4Flow jmp(Sh4Core& core, const Sh4Op& op) {
    // Checked before pc changes, so the message gives the address of the jump itself.
    if (core.regs.r[op.n] & 1) core.fatal("JMP to an odd address", core.regs.pc);
    core.regs.pc = core.regs.r[op.n];
    return Sh4Flow::SlotJump;
}

inline Sh4Flow jsr(Sh4Core& core, const Sh4Op& op) {
    core.regs.pr = core.regs.pc + 4;
    core.regs.pc = core.regs.r[op.n];
    return Sh4Flow::SlotJump;
}

inline Sh4Flow rts(Sh4Core& core, const Sh4Op&) {
    core.regs.pc = core.regs.pr;
    return Sh4Flow::SlotJump;
}

inline Sh4Flow rte(Sh4Core& core, const Sh4Op&) {
    core.regs.pc = core.regs.spc;
    core.set_status(core.regs.ssr);
    return Sh4Flow::SlotJump;
}

template <bool t>
Sh4Flow branch_if(Sh4Core& core, const Sh4Op& op) {
    // A branch that isn't taken leaves pc alone and returns Next, like an ordinary instruction. A
    // taken one returns Jump here, as BT and BF have no delay slot, and SlotJump in
    // slotted_branch_if.
    if (core.regs.t != t) return Sh4Flow::Next;
    core.regs.pc = op.imm;
    return Sh4Flow::Jump;
}
template <bool t>
Sh4Flow slotted_branch_if(Sh4Core& core, const Sh4Op& op) {
    if (core.regs.t != t) return Sh4Flow::Next;
    core.regs.pc = op.imm;
    return Sh4Flow::SlotJump;
}

// --- System

inline Sh4Flow nop(Sh4Core&, const Sh4Op&) {
    return Sh4Flow::Next;
}

inline Sh4Flow invalid(Sh4Core& core, const Sh4Op&) {
    // There is no return statement, so this relies on fatal not returning.
    core.fatal("invalid instruction", core.regs.pc);
}

inline Sh4Flow trapa(Sh4Core& core, const Sh4Op&) {
    core.fatal("TRAPA is not implemented", core.regs.pc);
}

inline Sh4Flow sleep(Sh4Core& core, const Sh4Op&) {
    core.set_run_state(Sh4Core::RunState::Sleeping);
    return Sh4Flow::Stop;
}

template <uint32_t value>
Sh4Flow set_t(Sh4Core& core, const Sh4Op&) {
    core.regs.t = value;
    return Sh4Flow::Next;
}

template <bool on>
Sh4Flow set_s(Sh4Core& core, const Sh4Op&) {
    core.regs.sr = on ? core.regs.sr | sr_s : core.regs.sr & ~sr_s;
    return Sh4Flow::Next;
}

// Wraps another instruction at compile time. The mode is checked first, so in user mode the
// wrapped instruction changes nothing.
template <Sh4Flow execute(Sh4Core&, const Sh4Op&)>
Sh4Flow privileged(Sh4Core& core, const Sh4Op& op) {
    if (!(core.regs.sr & sr_md)) core.fatal("privileged instruction in user mode", core.regs.pc);
    return execute(core, op);
}

inline Sh4Flow ldc_sr(Sh4Core& core, const Sh4Op& op) {
    core.set_status(core.regs.r[op.n]);
    return Sh4Flow::Stop;
}

inline Sh4Flow ldcl_sr(Sh4Core& core, const Sh4Op& op) {
    uint32_t value;
    load_to<int32_t>(core, value, core.regs.r[op.n]);
    // SR selects the bank that is visible as R0 to R7, so the increment has to be done before
    // set_status, while op.n still means the register that held the address.
    core.regs.r[op.n] += 4;
    core.set_status(value);
    // Stop is returned whatever the load reported, so its flow can be ignored. The value is still
    // defined, because load_to writes it in either case.
    return Sh4Flow::Stop;
}

inline Sh4Flow stc_sr(Sh4Core& core, const Sh4Op& op) {
    // T is kept in a field of its own, and the instructions here that change it don't update
    // regs.sr. The full register therefore has to come from status().
    core.regs.r[op.n] = core.regs.status();
    return Sh4Flow::Next;
}

inline Sh4Flow stcl_sr(Sh4Core& core, const Sh4Op& op) {
    core.regs.r[op.n] -= 4;
    return core.store<uint32_t>(core.regs.r[op.n], core.regs.status());
}

// LDC and LDS copy a general register, or a value from the stack, into a control or system register. STC and
// STS do the opposite. SR and the registers of the FPU have their own functions.
using Control = uint32_t Sh4Registers::*;

// The register is a pointer to member given as a template argument, so one template covers each
// plain 32-bit field of Sh4Registers. Registers whose writes have side effects can't use it.
template <Control reg>
Sh4Flow load_control(Sh4Core& core, const Sh4Op& op) {
    core.regs.*reg = core.regs.r[op.n];
    return Sh4Flow::Next;
}
template <Control reg>
Sh4Flow pop_control(Sh4Core& core, const Sh4Op& op) {
    const Sh4Flow flow = load_to<int32_t>(core, core.regs.*reg, core.regs.r[op.n]);
    // The address register advances even if the load returns Stop.
    core.regs.r[op.n] += 4;
    return flow;
}
template <Control reg>
Sh4Flow store_control(Sh4Core& core, const Sh4Op& op) {
    core.regs.r[op.n] = core.regs.*reg;
    return Sh4Flow::Next;
}
template <Control reg>
Sh4Flow push_control(Sh4Core& core, const Sh4Op& op) {
    core.regs.r[op.n] -= 4;
    return core.store<uint32_t>(core.regs.r[op.n], core.regs.*reg);
}

// Here op.m is an index into the other bank, and op.n is the general register, as in the three
// functions that follow.
inline Sh4Flow load_bank(Sh4Core& core, const Sh4Op& op) {
    core.regs.bank[op.m] = core.regs.r[op.n];
    return Sh4Flow::Next;
}
inline Sh4Flow pop_bank(Sh4Core& core, const Sh4Op& op) {
    const Sh4Flow flow = load_to<int32_t>(core, core.regs.bank[op.m], core.regs.r[op.n]);
    core.regs.r[op.n] += 4;
    return flow;
}
inline Sh4Flow store_bank(Sh4Core& core, const Sh4Op& op) {
    core.regs.r[op.n] = core.regs.bank[op.m];
    return Sh4Flow::Next;
}
inline Sh4Flow push_bank(Sh4Core& core, const Sh4Op& op) {
    core.regs.r[op.n] -= 4;
    return core.store<uint32_t>(core.regs.r[op.n], core.regs.bank[op.m]);
}

}  // namespace ivra::sh4
