// Floating-point operations. They are called in the same way as the integer operations in integers.h.
#pragma once

#include <algorithm>
#include <bit>
#include <cstdint>

#include "machine/chips/tms32031/integers.h"

namespace ivra::tms32031 {

inline constexpr TmsFloat zero{0, -128};

inline TmsFloat with_flags(uint32_t& status, TmsFloat value, uint32_t others = 0) {
    const uint32_t sign = value.is_negative() ? flag_n : 0;
    status = (status & ~result_flags) | sign | (value.is_zero() ? flag_z : 0) | others;
    return value;
}

// The number significand * 2^(exponent - 31), rounded towards minus infinity.
inline TmsFloat normalized(uint32_t& status, int64_t significand, int32_t exponent) {
    const int signs = std::countl_zero(static_cast<uint64_t>(significand ^ significand >> 63));
    exponent += 32 - signs;
    if (significand == 0 || exponent < -127) return with_flags(status, zero, flag_uf | flag_luf);
    if (exponent > 127) {
        const uint32_t largest = significand < 0 ? 0x80000000 : 0x7FFFFFFF;
        return with_flags(status, {largest, 127}, flag_v | flag_lv);
    }
    // The top bit of `digits` is always the opposite of the sign. A mantissa begins with the sign itself, so
    // invert this bit.
    const auto digits = static_cast<uint32_t>(significand << (signs - 1) >> 31);
    return with_flags(status, {digits ^ 0x80000000, exponent});
}

// --- Arithmetic

inline TmsFloat negf(uint32_t& status, TmsFloat a) {
    if (a.is_zero()) return with_flags(status, zero);
    if (a.mantissa == 0) return with_flags(status, {0x80000000, a.exponent - 1});
    return normalized(status, -a.significand(), a.exponent);
}
inline TmsFloat absf(uint32_t& status, TmsFloat a) {
    return a.is_negative() ? negf(status, a) : with_flags(status, a);
}

// Two significands, shifted so that both numbers have the same exponent.
struct Aligned {
    int64_t a, b;
    int32_t exponent;
};
inline Aligned align(TmsFloat a, TmsFloat b) {
    const int32_t exponent = std::max(a.exponent, b.exponent);
    return {a.significand() >> (exponent - a.exponent), b.significand() >> (exponent - b.exponent), exponent};
}
inline bool is_negligible(TmsFloat a, TmsFloat b) {
    return a.exponent <= b.exponent - 32;
}

inline TmsFloat addf(uint32_t& status, TmsFloat a, TmsFloat b) {
    if (b.is_zero() || is_negligible(b, a)) return with_flags(status, a);
    if (a.is_zero() || is_negligible(a, b)) return with_flags(status, b);
    const Aligned terms = align(a, b);
    return normalized(status, terms.a + terms.b, terms.exponent);
}
// A zero's mantissa usually doesn't matter. But if a number below 2^-96 is subtracted from a zero, the result
// depends on the zero's mantissa.
inline TmsFloat subf(uint32_t& status, TmsFloat a, TmsFloat b) {
    if (b.is_zero() || is_negligible(b, a)) return with_flags(status, a);
    if (is_negligible(a, b)) return negf(status, b);
    const Aligned terms = align(a, b);
    return normalized(status, terms.a - terms.b, terms.exponent);
}
inline TmsFloat subrf(uint32_t& status, TmsFloat a, TmsFloat b) {
    return subf(status, b, a);
}
inline void cmpf(uint32_t& status, TmsFloat a, TmsFloat b) {
    subf(status, a, b);
}

// The multiplier uses only the upper 24 bits of each mantissa.
inline TmsFloat mpyf(uint32_t& status, TmsFloat a, TmsFloat b) {
    if (a.is_zero() || b.is_zero()) return with_flags(status, zero);
    const int64_t product = (a.significand() >> 8) * (b.significand() >> 8);
    return normalized(status, product, a.exponent + b.exponent - 15);
}

// --- Conversions and rounding

inline uint32_t fix(uint32_t& status, TmsFloat a) {
    if (a.is_zero()) return with_flags(status, 0u);
    if (a.exponent > 30)
        return with_flags(status, a.is_negative() ? 0x80000000 : 0x7FFFFFFF, flag_v | flag_lv);
    return with_flags(status, static_cast<uint32_t>(a.significand() >> std::min(31 - a.exponent, 63)));
}
inline TmsFloat float_(uint32_t& status, uint32_t a) {
    if (a == 0) return with_flags(status, zero);
    return normalized(status, static_cast<int32_t>(a), 31);
}

// Normalizes a number whose mantissa is a signed integer without a hidden bit.
inline TmsFloat norm(uint32_t& status, TmsFloat a) {
    if (a.mantissa == 0) return with_flags(status, zero);
    return normalized(status, a.is_zero() ? 0 : static_cast<int32_t>(a.mantissa), a.exponent);
}

// Rounds the mantissa to the 24 bits that fit into a word in memory. Z does not change.
inline TmsFloat rnd(uint32_t& status, TmsFloat a) {
    const uint32_t z = status & flag_z;
    TmsFloat value = a.is_zero() ? with_flags(status, {a.mantissa + 0x80, a.exponent}, flag_uf | flag_luf)
                                 : normalized(status, a.significand() + 0x80, a.exponent);
    value.mantissa &= 0xFFFFFF00;
    status = (status & ~flag_z) | z;
    return value;
}

// --- Moves

inline TmsFloat ldf(uint32_t& status, TmsFloat a) {
    return with_flags(status, a);
}
inline TmsFloat lde(uint32_t&, TmsFloat a, TmsFloat b) {
    return {b.is_zero() ? 0 : a.mantissa, b.exponent};
}
inline TmsFloat ldm(uint32_t&, TmsFloat a, TmsFloat b) {
    return {b.mantissa, a.exponent};
}

}  // namespace ivra::tms32031
