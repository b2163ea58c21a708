// The AICA's effect processor: a program of up to 128 steps that runs once a sample, between the channels and
// the output. It works on 24-bit numbers and on a ring of samples in the wave RAM.
#pragma once

#include <array>
#include <cstdint>

#include "machine/chips/aica/mixing.h"
#include "machine/chips/aica/registers.h"
#include "machine/chips/aica/wave_memory.h"

namespace ivra {

struct AicaDspStep {
    bool iwt, twt, xsel, zero, bsel, negb, yrl, frcl, mrd, mwt, table, adreb, nxadr, nofl, adrl, ewt;
    uint8_t number;  // in the program; it chooses the coefficient, too
    uint8_t ira, iwa, tra, twa, shift, ysel, masa, ewa;
};

// Names are those of the chip's documentation.
class AicaDsp {
public:
    static constexpr uint32_t inputs = 16, outputs = 16;
    using Sends = std::array<int32_t, inputs>;

    AicaDsp(const AicaRegisters& regs, const WaveMemory& memory) : regs_(regs), memory_(memory) {}

    void reset();
    void program_written() { decoded_ = false; }
    void run(const Sends& sends, aica::Stereo external);  // one sample
    int16_t output(uint32_t number) const { return state_.efreg[number]; }

    // Its working registers, at 0x4000 to 0x45C7.
    uint16_t read(uint32_t offset) const;
    void write(uint32_t offset, uint16_t value);

    // The ring holds floating numbers: a sign, 4 bits of exponent, 11 of mantissa.
    static int32_t unpack(uint16_t packed);
    static uint16_t pack(int32_t sample);

    template <class Visitor>
    void visit_state(Visitor& v) {  // 840 bytes
        v(state_);
        v.gap(64);
        decoded_ = false;
    }

private:
    struct State {
        std::array<int32_t, 128> temp;  // a ring that moves on by one a sample
        std::array<int32_t, 32> mems;   // what came from the wave RAM
        std::array<int32_t, 16> mixs;   // what the channels sent
        std::array<int16_t, 16> efreg;  // outputs
        std::array<int16_t, 2> exts;    // external inputs
        std::array<int32_t, 4> reads;   // on their way to MEMS
        int32_t acc, frc, yreg, adrs;
        uint32_t mdec_ct;

        template <class Visitor>
        void visit_state(Visitor& v) {
            v(temp, mems, mixs, efreg, exts, reads, acc, frc, yreg, adrs, mdec_ct);
        }
    };

    void decode_program();
    void run_step(const AicaDspStep& step);
    int32_t input(uint32_t number) const;
    int32_t factor(const AicaDspStep& step) const;
    int32_t shifted_acc(uint32_t shift) const;
    void access_memory(const AicaDspStep& step, int32_t shifted);

    const AicaRegisters& regs_;
    const WaveMemory& memory_;
    State state_{};
    std::array<AicaDspStep, 128> program_;
    uint32_t length_ = 0;  // in steps
    bool decoded_ = false;
};

}  // namespace ivra
