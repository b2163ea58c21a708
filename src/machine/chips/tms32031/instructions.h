// The table of TMS32031 instructions. Both execution and the disassembler use it.
#pragma once

#include <array>
#include <cstdint>

namespace ivra {

class Tms32031;

using Tms32031Function = void (*)(Tms32031&, uint32_t word);

struct Tms32031Instruction {
    uint32_t mask;
    uint32_t value;
    const char* name;                                // "ADDI s,d": small letters are operands
    Tms32031Function (*function_of)(uint32_t word);  // depends on the form of the operands
};

// The first row that matches a word. The last row matches every word.
const Tms32031Instruction& tms32031_instruction(uint32_t word);

// The functions of all instructions, indexed by the upper 11 bits of a word. Only these bits matter.
extern const std::array<Tms32031Function, 2048> tms32031_functions;

}  // namespace ivra
