// Turns an instruction into text that assembles to the same word, such as "ldrbeq r0, [r1, #0x4]!".
#pragma once

#include <cstdint>
#include <string>

namespace ivra {

std::string arm7_disassemble(uint32_t word, uint32_t address);

}  // namespace ivra
