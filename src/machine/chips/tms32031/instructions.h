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
    const char* name;                                // such as "ADDI s,d"; lower-case letters are operands
    Tms32031Function (*function_of)(uint32_t word);  // returns the function for the operands in `word`
};

// The first row that matches a word. The last row matches every word.
const Tms32031Instruction& tms32031_instruction(uint32_t word);

// The function of each instruction, indexed by the upper 11 bits of the instruction's word.
extern const std::array<Tms32031Function, 2048> tms32031_functions;

}  // namespace ivra
