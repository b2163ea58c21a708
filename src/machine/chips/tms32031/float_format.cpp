#include "machine/chips/tms32031/float_format.h"

#include <bit>
#include <cmath>

namespace ivra {

float tms_to_ieee(uint32_t word) {
    const TmsFloat number = TmsFloat::from_word(word);
    if (number.is_zero()) return 0;
    const uint32_t sign = number.mantissa & 0x80000000;
    const uint32_t fraction = (sign ? 0 - number.mantissa : number.mantissa) >> 8;
    // An IEEE float stores -2 * 2^n as -1 * 2^(n + 1). The addition takes care of that, since `fraction` is
    // then 2^23 and increases the exponent by 1.
    return std::bit_cast<float>(sign | ((static_cast<uint32_t>(number.exponent + 127) << 23) + fraction));
}

uint32_t ieee_to_tms(float value) {
    const bool negative = std::signbit(value);
    const auto wide = std::bit_cast<uint64_t>(double{value});
    const int32_t exponent = static_cast<int32_t>(wide >> 52 & 0x7FF) - 1023;
    const auto fraction = static_cast<uint32_t>(wide << 12 >> 33);
    if (exponent < -128 || value == -0x1p-128f) return TmsFloat{0, -128}.word();
    if (exponent > 127) return TmsFloat{negative ? 0x80000000 : 0x7FFFFFFF, 127}.word();
    if (!negative) return TmsFloat{fraction, exponent}.word();
    return (fraction == 0 ? TmsFloat{0x80000000, exponent - 1} : TmsFloat{0 - fraction, exponent}).word();
}

}  // namespace ivra
