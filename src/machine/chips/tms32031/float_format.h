// The floating-point numbers of the TMS320C3x.
#pragma once

#include <cstdint>

namespace ivra {

// The mantissa is a sign bit and a 31-bit fraction. Positive numbers are (1 + fraction) * 2^exponent, and
// negative numbers are (-2 + fraction) * 2^exponent.
struct TmsFloat {
    uint32_t mantissa;
    int32_t exponent;  // -128 to 127; -128 means zero, whatever the mantissa

    constexpr bool is_zero() const { return exponent == -128; }
    constexpr bool is_negative() const { return mantissa >> 31; }

    // The number in units of 2^(exponent - 31). It has 33 bits, including the sign.
    constexpr int64_t significand() const {
        return int64_t{static_cast<int32_t>(mantissa)} ^ int64_t { 0x80000000 };
    }

    // A word in memory holds the exponent and the upper 24 bits of the mantissa.
    static constexpr TmsFloat from_word(uint32_t word) {
        return {word << 8, static_cast<int32_t>(word) >> 24};
    }
    constexpr uint32_t word() const { return static_cast<uint32_t>(exponent) << 24 | mantissa >> 8; }

    // An immediate value has a 4-bit exponent and a 12-bit mantissa.
    static constexpr TmsFloat from_immediate(uint32_t word) {
        const auto half = static_cast<int16_t>(word);
        if (half == INT16_MIN) return {0, -128};
        return {word << 20, half >> 12};
    }

    bool operator==(const TmsFloat&) const = default;
};

// Convert between words in the chip's memory and floats on this computer. The result is exact, except for
// numbers between -2^-126 and 2^-126. Infinities and NaN become the largest number with their sign.
float tms_to_ieee(uint32_t word);
uint32_t ieee_to_tms(float value);

}  // namespace ivra
