// The master processor's instructions as text, for traces and tests: "add r3, -16384, r7".
#pragma once

#include <cstdint>
#include <string>

namespace ivra {

// `next` is the word after `word`. If the instruction is long, this word is its operand.
std::string c82_mp_disassemble(uint32_t word, uint32_t next, uint32_t address);

// Returns the text of a single operand. `letter` stands for this operand in the instruction's name. The
// assembler in the tests tries different words until this text matches its source.
std::string c82_mp_operand(char letter, uint32_t word, uint32_t next, uint32_t address);

}  // namespace ivra
