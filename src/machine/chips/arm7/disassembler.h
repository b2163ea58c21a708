// Turns an instruction into text for traces and tests, for example "ldrbeq r0, [r1, #0x4]!". An assembler can
// turn the text back into the same word.
#pragma once

#include <cstdint>
#include <string>

namespace ivra {

std::string arm7_disassemble(uint32_t word, uint32_t address);

}  // namespace ivra
