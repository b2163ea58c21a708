// The table of ARM7 instructions that the interpreter, the translator and the disassembler all use.
#pragma once

#include <array>
#include <cstdint>

namespace ivra {

class Arm7Core;

// Runs an instruction whose condition holds, and returns its cycles.
using Arm7Function = uint32_t (*)(Arm7Core&, uint32_t word);

struct Arm7Instruction {
    uint32_t mask;
    uint32_t value;
    const char* name;                            // such as "ADDs d, n, o", with letters for operands
    Arm7Function (*function_of)(uint32_t word);  // returns the function that fits the word's operands
};

// Returns `function` for every word. Instructions that need only one function use this as their
// `function_of`, for example `only<bx>`.
template <Arm7Function function>
constexpr Arm7Function only(uint32_t) {
    return function;
}

// The first row that matches a word, whatever its condition. The last row matches all other words.
const Arm7Instruction& arm7_instruction(uint32_t word);

// The instructions' functions, indexed by the bits that tell most instructions apart: 20 to 27 and 4 to 7.
extern const std::array<Arm7Function, 4096> arm7_functions;
constexpr uint32_t arm7_function_number(uint32_t word) {
    return (word >> 16 & 0xFF0) | (word >> 4 & 0xF);
}

}  // namespace ivra
