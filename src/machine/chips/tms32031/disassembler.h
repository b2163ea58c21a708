// TMS32031 instructions as text, in the assembler's syntax.
#pragma once

#include <cstdint>
#include <string>

namespace ivra {

std::string tms32031_disassemble(uint32_t word, uint32_t address);

}  // namespace ivra
