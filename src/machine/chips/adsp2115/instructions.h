// The table of ADSP-2115 instructions, and the tables of the computations and shifts that they can contain.
// Execution and the disassembler use the same rows.
#pragma once

#include <array>
#include <cstdint>

namespace ivra {

class Adsp2115;
struct Adsp2115Registers;

using Adsp2115Function = void (*)(Adsp2115&, uint32_t word);

// In `name`, small letters stand for operands.
struct Adsp2115Instruction {
    uint32_t mask;
    uint32_t value;
    const char* name;
    Adsp2115Function execute;
};
struct Adsp2115Computation {
    const char* name;
    Adsp2115Function execute;
};
struct Adsp2115Shift {
    const char* name;
    void (*execute)(Adsp2115Registers&, uint16_t value, int count);
};

// Returns the table row for an instruction word. Unknown instructions get the last row, a NOP.
const Adsp2115Instruction& adsp2115_instruction(uint32_t word);
const Adsp2115Computation& adsp2115_computation(uint32_t word);
const Adsp2115Shift& adsp2115_shift(uint32_t word);

// The instructions' functions, indexed by the upper 11 bits of the 24-bit instruction.
extern const std::array<Adsp2115Function, 2048> adsp2115_functions;

}  // namespace ivra
