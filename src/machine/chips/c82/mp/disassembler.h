// The master processor's instructions as text, for traces and tests: "add r3, -16384, r7".
#pragma once

#include <cstdint>
#include <string>

namespace ivra {

// `next` is the word after `word`: the operand, if the instruction is long.
std::string c82_mp_disassemble(uint32_t word, uint32_t next, uint32_t address);

// The text that a letter in an instruction's name stands for. An assembler can try different words until this
// returns the text in its source.
std::string c82_mp_operand(char letter, uint32_t word, uint32_t next, uint32_t address);

}  // namespace ivra
