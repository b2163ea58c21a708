// The table of PIC16C71 instructions. Both execution and the disassembler use it.
#pragma once

#include <array>
#include <cstdint>

#include "base/bytes.h"

namespace ivra {

class Pic16c71;

using Pic16c71Function = void (*)(Pic16c71&, uint16_t word);

struct Pic16c71Instruction {
    uint16_t mask;
    uint16_t value;
    const char* name;  // for example "ADDWF f,d"; lower-case letters are operands
    Pic16c71Function execute;
};

// Returns the first row that matches a 14-bit word. The last row matches every word.
const Pic16c71Instruction& pic16c71_instruction(uint16_t word);

// The function of each instruction, indexed by pic16c71_function_number(). The upper 7 bits of a word
// identify its instruction. If the upper bits are 0, the lower 7 bits identify it.
extern const std::array<Pic16c71Function, 255> pic16c71_functions;
constexpr unsigned pic16c71_function_number(uint16_t word) {
    return word < 0x80 ? word : 0x7Fu + bits(word, 7, 7);
}

}  // namespace ivra
