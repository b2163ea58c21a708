// Instructions as text, for traces and tests: "ldrbeq r0, [r1, #0x4]!". An assembler turns it back into the
// same word.
#pragma once

#include <cstdint>
#include <string>

namespace ivra {

std::string arm7_disassemble(uint32_t word, uint32_t address);

}  // namespace ivra
