// The state and the program steps of the AICA's effect processor, named as in the chip's documentation.
#pragma once

#include <array>
#include <cstdint>
#include <span>

#include "machine/chips/aica/registers.h"

namespace ivra {

struct AicaDspState {
    std::array<int32_t, 128> temp;  // a ring whose start moves by one with every sample
    // 32 MEMS: values from the wave RAM; 16 MIXS: sums of what the channels send; 2 EXTS: external inputs.
    // The rest are zeros.
    std::array<int32_t, 64> inputs;
    std::array<int16_t, 16> efreg;  // outputs
    std::array<int32_t, 4> reads;   // read from the wave RAM, but not yet in MEMS
    int32_t acc, frc, yreg;
    uint32_t adrs;
    uint32_t mdec_ct;
    static constexpr uint32_t mixs = 32, exts = 48, used_inputs = 50;

    template <class Visitor>
    void visit_state(Visitor& v) {  // 840 bytes
        v(temp);
        for (uint32_t i = 0; i < used_inputs; ++i) v(inputs[i]);
        v(efreg, reads, acc, frc, yreg);
        v.range(adrs, 0, 0xFFF);
        v(mdec_ct);
        v.gap(60);
    }
};

struct AicaDspStep {
    bool iwt, twt, xsel, zero, bsel, negb, yrl, frcl, mrd, mwt, table, adreb, nxadr, nofl, adrl, ewt;
    uint8_t number;  // the index of the step, and of its coefficient
    uint8_t ira, iwa, tra, twa, shift, ysel, masa, ewa;

    AicaDspStep() = default;
    AicaDspStep(uint32_t step_number, const std::array<uint16_t, 4>& words);
};

// The decoded program, without steps that change nothing.
class AicaDspProgram {
public:
    void decode(const AicaRegisters& regs);
    std::span<const AicaDspStep> steps() const { return {steps_.data(), length_}; }

private:
    std::array<AicaDspStep, 128> steps_;
    uint32_t length_ = 0;
};

namespace aica {

// Convert between 24-bit numbers and the floating-point format in the wave RAM. That format has a sign bit, 4
// exponent bits and 11 mantissa bits.
int32_t unpack(uint32_t packed);
uint32_t pack(int32_t number);

}  // namespace aica
}  // namespace ivra
