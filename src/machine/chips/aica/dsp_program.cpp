/*
 * Decodes the effect program and converts numbers to and from the 16-bit floating-point format.
 * decode() builds a shortened list, in which each step keeps its original number, because its
 * coefficient and the timing of its memory reads depend on that number and not on its place in the
 * list.
 */
#include "machine/chips/aica/dsp_program.h"

#include <algorithm>
#include <bit>

namespace ivra {

using namespace aica;

AicaDspStep::AicaDspStep(uint32_t step_number, const std::array<uint16_t, 4>& words) {
    const auto field = [&](uint32_t word, unsigned low, unsigned count) {
        return static_cast<uint8_t>(bits(words[word], low, count));
    };
    const auto flag = [&](uint32_t word, unsigned number_of_bit) { return bit(words[word], number_of_bit); };
    // On even steps, both memory flags are dropped.
    const bool reaches_memory = step_number % 2 == 1;
    number = static_cast<uint8_t>(step_number);

    tra = field(0, 9, 7);
    twt = flag(0, 8);
    twa = field(0, 1, 7);

    xsel = flag(1, 15);
    ysel = field(1, 13, 2);
    ira = field(1, 7, 6);
    iwt = flag(1, 6);
    iwa = field(1, 1, 5);

    table = flag(2, 15);
    mwt = reaches_memory && flag(2, 14);
    mrd = reaches_memory && flag(2, 13);
    ewt = flag(2, 12);
    ewa = field(2, 8, 4);
    adrl = flag(2, 7);
    frcl = flag(2, 6);
    shift = field(2, 4, 2);
    yrl = flag(2, 3);
    negb = flag(2, 2);
    zero = flag(2, 1);
    bsel = flag(2, 0);

    nofl = flag(3, 15);
    masa = field(3, 9, 6);
    adreb = flag(3, 8);
    nxadr = flag(3, 7);
}

void AicaDspProgram::decode(const AicaRegisters& regs) {
    length_ = 0;
    bool empty = true, empty_before = false;
    for (uint32_t number = 0; number < steps_.size(); ++number) {
        std::array<uint16_t, 4> words;
        for (uint32_t i = 0; i < 4; ++i) words[i] = regs[program + number * 16 + i * 4];
        // An empty step still calculates acc from temp and frc, so the first one in a row is kept.
        // Those after it would get the same result.
        const bool empty_now = words == std::array<uint16_t, 4>{};
        // Leaves out empty steps after another empty step, since they change nothing.
        if (!empty_now || !empty_before) steps_[length_++] = AicaDspStep(number, words);
        empty &= empty_now;
        empty_before = empty_now;
    }
    if (empty) length_ = 0;
}

// Exponents from 12 up mean small numbers without the hidden bit, shifted as far as with 11. So
// 0x0000 is 0x40000000 >> 8 = 0x400000, and 0x6001 is 1.
int32_t aica::unpack(uint32_t packed) {
    const uint32_t exponent = bits(packed, 11, 4);
    uint32_t value = (bit(packed, 15) ? 0xC0000000 : 0) | bits(packed, 0, 11) << 19;
    if (exponent < 12) value ^= 0x40000000;  // a leading bit that is not stored
    return static_cast<int32_t>(value) >> (std::min(exponent, 11u) + 8);
}

// The number must fit in 24 bits, so that there are at least 9 leading zeros. For negative
// numbers, the sign and mantissa are inverted but not the exponent: -1 becomes 0x6000 ^ 0x87FF =
// 0xE7FF.
uint32_t aica::pack(int32_t number) {
    const uint32_t sign = number < 0 ? ~0u : 0, size = static_cast<uint32_t>(number) ^ sign;
    const uint32_t exponent = std::min(static_cast<uint32_t>(std::countl_zero(size)) - 9, 12u);
    const uint32_t mantissa = size >> (11 - std::min(exponent, 11u)) & 0x7FF;
    return (exponent << 11 | mantissa) ^ (sign & 0x87FF);
}

}  // namespace ivra
