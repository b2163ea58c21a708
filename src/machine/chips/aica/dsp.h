// The AICA's effect processor. For each output sample, it runs a program of up to 128 steps on the sound from
// the channels. It calculates with 24-bit numbers and can keep samples in a ring buffer in the wave RAM.
#pragma once

#include <array>
#include <cstdint>

#include "machine/chips/aica/dsp_program.h"
#include "machine/chips/aica/dsp_translator.h"
#include "machine/chips/aica/mixing.h"
#include "machine/chips/aica/registers.h"
#include "machine/chips/aica/wave_memory.h"

namespace ivra {

class AicaDsp {
public:
    static constexpr uint32_t inputs = 16, outputs = 16;
    using Sends = std::array<int32_t, inputs>;

    AicaDsp(const AicaRegisters& regs, const WaveMemory& memory) : regs_(regs), memory_(memory) {}

    void reset();
    void program_changed() { decoded_ = false; }  // also call this if the ring or the RAM size changes
    void run(const Sends& sends, aica::Stereo external);  // processes one sample
    int16_t output(uint32_t number) const { return state_.efreg[number]; }
    bool translated = true;  // false: the program's steps are always interpreted

    // The effect processor's working registers, at 0x4000 to 0x45C7.
    uint16_t read(uint32_t offset) const;
    void write(uint32_t offset, uint16_t value);

    template <class Visitor>
    void visit_state(Visitor& v) {  // 840 bytes
        v(state_);
        if (v.keeps()) decoded_ = false;
    }

private:
    // A program is translated after it has stayed the same for this many samples.
    static constexpr uint32_t settled = 32;

    void run_program();
    void run_step(const AicaDspStep& step);
    int32_t factor(const AicaDspStep& step) const;
    int32_t shifted_acc(uint32_t shift) const;
    void access_memory(const AicaDspStep& step, int32_t shifted);

    const AicaRegisters& regs_;
    const WaveMemory& memory_;
    AicaDspState state_{};
    AicaDspProgram program_;
    AicaDspTranslator translator_{regs_, memory_};
    bool decoded_ = false;
    uint32_t samples_since_change_ = 0;
};

}  // namespace ivra
