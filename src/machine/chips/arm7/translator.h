// Translates ARM7 code in RAM into x86-64 code if it runs often.
//
// Translated blocks jump directly to each other. The code for each instruction checks that the instruction's
// word in RAM has not changed, and that there are cycles left.
//
// Only the instruction table's functions can end the run early, cause an interrupt or drop translations.
// Translated code checks for this after each call of such a function.
#pragma once

#include <cstdint>

#include "jit/translator.h"
#include "machine/chips/arm7/translator_code.h"

namespace ivra {

// The base class's `Place` is the address of an instruction.
class Arm7Translator final : public jit::Translator<uint32_t> {
public:
    explicit Arm7Translator(Arm7Core& arm);

    // Runs translated code for `cycles` cycles, or until Arm7Core::run() has to take over. Returns the cycles
    // that passed, or 0 if the current address has no translation. New code is translated only if
    // `has_jumped` is true, which means that the program has just jumped to the current address.
    uint32_t run(uint32_t cycles, bool has_jumped);

private:
    void write_shared() override;
    const uint8_t* write_block(const uint32_t& pc, Links& links) override;
    const uint8_t* write_exit(const uint32_t& pc) override;

    const uint8_t* find(uint32_t pc, bool has_jumped);
    template <class Write>
    const uint8_t* write(Write write);
    static uint64_t run_instruction(Arm7Frame& frame, Arm7Function function, uint32_t word);

    Arm7Core& arm_;
    bool ram_fits_ = false;
    Arm7SharedCode shared_;
    void (*enter_)(Arm7Registers*, const uint8_t* code, Arm7Frame*) = nullptr;
    Arm7Frame frame_;
};

}  // namespace ivra
