// The master processor's instructions as text, for traces and tests: "add r3, -16384, r7".
#pragma once

#include <cstdint>
#include <string>

namespace ivra {

// `next` is the word after `word`. If the instruction is long, this word is its operand.
std::string c82_mp_disassemble(uint32_t word, uint32_t next, uint32_t address);

// Returns the text for a letter in C82MpInstruction::name. In "ADD d, s, n", d may stand for "r3".
std::string c82_mp_operand(char letter, uint32_t word, uint32_t next, uint32_t address);

}  // namespace ivra
