// Fast versions of SoftFloat's most common operations, which use the host's floating-point unit. If the
// result or its flags might differ from SoftFloat's, `is_sure` is false, and SoftFloat has to do the
// operation. For example, this happens with tiny and huge numbers, and often if the rounding mode isn't
// Nearest.
#pragma once

#include <bit>
#include <cmath>
#include <cstdint>
#include <limits>

#include "machine/chips/c82/soft_float.h"

namespace ivra::quick_floats {

struct Quick {
    uint64_t bits = 0;
    // True or false. With a bool here, returning the struct would be slower.
    uint64_t is_sure = 0;
};

inline float as_single(SoftFloat::Operand x) {
    return std::bit_cast<float>(static_cast<uint32_t>(x.bits));
}
inline double as_double(SoftFloat::Operand x) {
    return x.type == SoftFloat::Single ? as_single(x) : std::bit_cast<double>(x.bits);
}

template <class T>
bool no_denormal(T x) {
    return x == 0 || std::abs(x) >= std::numeric_limits<T>::min();
}
// True if x is neither tiny nor huge. False for zeros, infinities and NaNs.
template <class T>
bool is_in_safe_range(T x) {
    return std::abs(x) >= 4 * std::numeric_limits<T>::min() &&
           std::abs(x) <= std::numeric_limits<T>::max() / 4;
}

template <class T>
Quick finish(SoftFloat& unit, T result, bool exact) {
    if (!exact) unit.flags |= SoftFloat::inexact;
    if constexpr (sizeof(T) == 4)
        return {std::bit_cast<uint32_t>(result), true};
    else
        return {std::bit_cast<uint64_t>(result), true};
}

// The rounding error of x + y: the exact sum minus the rounded sum.
template <class T>
T lost_in_sum(T x, T y) {
    const T sum = x + y, second = sum - x;
    return (x - (sum - second)) + (y - second);
}

template <class T>
Quick sum(SoftFloat& unit, T x, T y) {
    const T result = x + y;
    if (!(result == 0 || is_in_safe_range(result))) return {};
    return finish(unit, result, lost_in_sum(x, y) == 0);
}

[[gnu::always_inline]] inline Quick add(SoftFloat& unit, SoftFloat::Operand x, SoftFloat::Operand y,
                                        SoftFloat::Type type, bool subtract) {
    if (unit.rounding != SoftFloat::Nearest || (x.type | y.type | type) > SoftFloat::Double) return {};
    const auto ordinary = [](SoftFloat::Operand z) {
        return z.type == SoftFloat::Single ? no_denormal(as_single(z)) : no_denormal(as_double(z));
    };
    if (!ordinary(x) || !ordinary(y)) return {};
    if (type == SoftFloat::Double) return sum(unit, as_double(x), subtract ? -as_double(y) : as_double(y));
    if (x.type != SoftFloat::Single || y.type != SoftFloat::Single) return {};
    return sum(unit, as_single(x), subtract ? -as_single(y) : as_single(y));
}

[[gnu::always_inline]] inline Quick multiply(SoftFloat& unit, SoftFloat::Operand x, SoftFloat::Operand y,
                                             SoftFloat::Type type) {
    if ((x.type | y.type) != SoftFloat::Single || type > SoftFloat::Double) return {};
    if (!no_denormal(as_single(x)) || !no_denormal(as_single(y))) return {};
    const double product = as_double(x) * as_double(y);  // exact
    if (type == SoftFloat::Double) {
        if (!(product == 0 || is_in_safe_range(product))) return {};
        return finish(unit, product, true);
    }
    const auto result = static_cast<float>(product);
    if (unit.rounding != SoftFloat::Nearest || !(product == 0 || is_in_safe_range(result))) return {};
    return finish(unit, result, result == product);
}

[[gnu::always_inline]] inline Quick divide(SoftFloat& unit, SoftFloat::Operand x, SoftFloat::Operand y,
                                           SoftFloat::Type type) {
    if (unit.rounding != SoftFloat::Nearest || (x.type | y.type | type) != SoftFloat::Single) return {};
    const float dividend = as_single(x), divisor = as_single(y), result = dividend / divisor;
    if (!no_denormal(dividend) || !no_denormal(divisor) || !is_in_safe_range(result)) return {};
    return finish(unit, result, double{result} * divisor == dividend);
}

// Converts between singles and signed integers.
inline Quick convert(SoftFloat& unit, SoftFloat::Operand x, SoftFloat::Type type) {
    if (x.type == SoftFloat::Signed && type == SoftFloat::Single && unit.rounding == SoftFloat::Nearest) {
        const auto whole = static_cast<int32_t>(x.bits);
        const auto result = static_cast<float>(whole);
        return finish(unit, result, double{result} == whole);
    }
    if (x.type != SoftFloat::Single || type != SoftFloat::Signed || unit.rounding > SoftFloat::TowardZero)
        return {};
    const float value = as_single(x);
    if (!no_denormal(value) || !(std::abs(value) < 0x1p31f)) return {};
    const float whole = unit.rounding == SoftFloat::Nearest ? std::rint(value) : std::trunc(value);
    if (whole != value) unit.flags |= SoftFloat::inexact;
    return {static_cast<uint32_t>(static_cast<int32_t>(whole)), true};
}

[[gnu::always_inline]] inline Quick accumulate(SoftFloat& unit, uint32_t x, uint32_t y, uint64_t sum_bits,
                                               SoftFloat::Accumulate how, SoftFloat::Type type) {
    const float a = std::bit_cast<float>(x), b = std::bit_cast<float>(y);
    double other = std::bit_cast<double>(sum_bits), product = double{a} * b;  // exact
    if (!no_denormal(a) || !no_denormal(b) || !no_denormal(other)) return {};
    if (how == SoftFloat::Accumulate::Subtract) product = -product;
    if (how == SoftFloat::Accumulate::SubtractFrom) other = -other;
    if (type == SoftFloat::Double) {
        if (unit.rounding != SoftFloat::Nearest) return {};
        return sum(unit, other, product);
    }
    // The result is the exact sum, rounded toward zero. `total` is the double nearest to that sum.
    const double total = other + product, lost = lost_in_sum(other, product);
    if (!is_in_safe_range(static_cast<float>(total))) return {};
    constexpr uint64_t below_single = (1 << 29) - 1;
    uint64_t bits = std::bit_cast<uint64_t>(total);
    const bool exact = (bits & below_single) == 0 && lost == 0;
    if ((bits & below_single) == 0 && lost != 0 && std::signbit(lost) != std::signbit(total)) --bits;
    unit.rounding = SoftFloat::TowardZero;
    return finish(unit, static_cast<float>(std::bit_cast<double>(bits & ~below_single)), exact);
}

}  // namespace ivra::quick_floats
