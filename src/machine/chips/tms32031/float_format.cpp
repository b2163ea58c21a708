#include "machine/chips/tms32031/float_format.h"

#include <bit>
#include <cmath>

#include "machine/chips/tms32031/floats.h"

namespace ivra {

float tms_to_ieee(uint32_t word) {
    const TmsFloat number = TmsFloat::from_word(word);
    if (number.is_zero()) return 0;
    const auto unit = std::bit_cast<double>(static_cast<uint64_t>(1023 - 31 + number.exponent) << 52);
    return static_cast<float>(static_cast<double>(number.significand()) * unit);
}

uint32_t ieee_to_tms(float value) {
    const auto wide = std::bit_cast<uint64_t>(double{value});
    const int32_t exponent = static_cast<int32_t>(wide >> 52 & 0x7FF) - 1023;
    const auto magnitude = static_cast<int64_t>(uint64_t{1} << 31 | (wide << 12 >> 33));
    uint32_t status = 0;
    return tms32031::normalized(status, std::signbit(value) ? -magnitude : magnitude, exponent).word();
}

}  // namespace ivra
