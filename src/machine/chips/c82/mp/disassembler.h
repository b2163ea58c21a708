// The master processor's instructions as text, for traces and tests: "add r3, -16384, r7".
#pragma once

#include <cstdint>
#include <string>

namespace ivra {

// `next` is the word after `word`. If the instruction is long, this word is its operand.
std::string c82_mp_disassemble(uint32_t word, uint32_t next, uint32_t address);

// Returns the text of the operand that has this letter in C82MpInstruction::name. For example, the letter d
// in "ADD d, s, n" stands for a register such as "r3". The assembler in the tests uses this function, too.
std::string c82_mp_operand(char letter, uint32_t word, uint32_t next, uint32_t address);

}  // namespace ivra
