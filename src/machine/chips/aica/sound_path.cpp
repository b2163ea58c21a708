/*
 * Turns a cutoff and a resonance into the filter coefficients of one channel, as fixed-point
 * numbers in which 1 << 30 stands for 1.
 */
#include "machine/chips/aica/sound_path.h"

namespace ivra::aica {

void SoundPath::tune_filter(uint32_t n, uint32_t cutoff, uint32_t resonance) {
    constexpr std::array<int16_t, 32> resonances = {2048,  1536,  1024,  512,   0,     -256,  -512,  -768,
                                                    -1024, -1280, -1536, -1792, -2048, -2176, -2304, -2432,
                                                    -2560, -2688, -2816, -2944, -3072, -3136, -3200, -3264,
                                                    -3328, -3392, -3456, -3520, -3584, -3648, -3712, -3776};
    // The cutoff is a small floating-point number: the bits from 9 up are the exponent, and the
    // lower nine follow an implied leading 1.
    const uint32_t exponent = cutoff >> 9;
    const uint64_t mantissa = 0x200 | (cutoff & 0x1FF);
    const auto opening = static_cast<int64_t>((mantissa << exponent * 2) * ((mantissa - 1) >> 3) >> 17);
    const auto frequency = static_cast<int64_t>(mantissa << exponent << 5);
    const int64_t damping = frequency + resonances[resonance] * frequency / 4096;
    b[n] = static_cast<int32_t>(opening);
    // `damping` is at least 1280, even at the lowest cutoff and strongest resonance, so the
    // difference from 1 << 31 fits into 32 bits.
    a1[n] = static_cast<int32_t>((int64_t{1} << 31) - opening - damping);
    a2[n] = static_cast<int32_t>((int64_t{1} << 30) - damping);
    keeps_rest[n] = exponent != 0 ? -1 : 0;
}

}  // namespace ivra::aica
