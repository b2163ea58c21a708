// Translates programs of the AICA's effect processor into machine code for this computer.
#pragma once

#include <cstdint>
#include <span>

#include "jit/emitter.h"
#include "machine/chips/aica/dsp_program.h"
#include "machine/chips/aica/registers.h"
#include "machine/chips/aica/wave_memory.h"

namespace ivra {

class AicaDspTranslator {
public:
    AicaDspTranslator(const AicaRegisters& regs, const WaveMemory& memory) : regs_(regs), memory_(memory) {}

    // The code is valid only for the current ring and RAM size. The coefficients may change, since the code
    // reads them while it runs.
    void translate(std::span<const AicaDspStep> steps);

    void forget() { code_ = nullptr; }
    bool ready() const { return code_ != nullptr; }  // always false if there is no memory for code
    void run(AicaDspState& state) const { code_(&state); }

private:
    class Writer;

    const AicaRegisters& regs_;
    const WaveMemory& memory_;
    jit::CodeBuffer buffer_{64 << 10};
    void (*code_)(AicaDspState*) = nullptr;
};

}  // namespace ivra
