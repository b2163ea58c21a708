// Translates ARM7 code in RAM that runs often into x86-64 code.
//
// Blocks lead straight to each other once both are there. Their code looks at the cycles left and at the
// words in RAM; whatever else ends a run, interrupts or drops the translations happens in the functions of
// the instruction table, which it calls for that.
#pragma once

#include <cstdint>

#include "jit/translator.h"
#include "machine/chips/arm7/translator_code.h"

namespace ivra {

// A place is the address of an instruction.
class Arm7Translator final : public jit::Translator<uint32_t> {
public:
    explicit Arm7Translator(Arm7Core& arm);

    // Runs translated code from PC on until so many cycles have passed, or something else is to be done.
    // Gives those that passed: none where nothing is translated. Only what the program jumps to gets
    // translated.
    uint32_t run(uint32_t cycles, bool has_jumped);

private:
    void write_shared() override;
    const uint8_t* write_block(const uint32_t& pc, Links& links) override;
    const uint8_t* write_exit(const uint32_t& pc) override;

    const uint8_t* find(uint32_t pc, bool has_jumped);
    template <class Write>
    const uint8_t* write(Write write);
    static uint64_t run_row(Arm7Frame& frame, Arm7Function function, uint32_t word);

    Arm7Core& arm_;
    bool ram_fits_ = false;
    Arm7SharedCode shared_;
    void (*enter_)(Arm7Registers*, const uint8_t* code, Arm7Frame*) = nullptr;
    Arm7Frame frame_;
};

}  // namespace ivra
