// Disassembles instructions for logs and tests, for example as "mov.l r1,@(4,r2)".
#pragma once

#include <cstdint>
#include <string>

namespace ivra {

std::string sh4_disassemble(uint16_t word, uint32_t address);

}  // namespace ivra
