// Instructions as text, for traces and tests: "move.l (8,a0),d1".
#pragma once

#include <cstdint>
#include <span>

#include "machine/chips/m68k/text.h"

namespace ivra {

// Bytes beyond the end of `code` count as 0.
M68kText m68000_disassemble(std::span<const uint8_t> code, uint32_t address);

}  // namespace ivra
