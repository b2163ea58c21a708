// The master processor's instructions as text, for traces and tests: "add r3, -16384, r7".
#pragma once

#include <cstdint>
#include <string>

namespace ivra {

// `next` is the word after `word`: the operand, if the instruction is long.
std::string c82_mp_disassemble(uint32_t word, uint32_t next, uint32_t address);

// Returns the text of a single operand. `letter` stands for this operand in the instruction's name. With this
// function, an assembler can try all bits of an operand until the text is right.
std::string c82_mp_operand(char letter, uint32_t word, uint32_t next, uint32_t address);

}  // namespace ivra
