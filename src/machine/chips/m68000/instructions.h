// The table of 68000 instructions, which the core and the disassembler use.
#pragma once

#include "machine/chips/m68k/instruction.h"

namespace ivra {

class M68000Core;
using M68000Instruction = m68k::Instruction<M68000Core>;

// Returns the ILLEGAL row for unknown opcodes.
const M68000Instruction& m68000_instruction(uint16_t opcode);

const m68k::Functions<M68000Core>& m68000_functions();

}  // namespace ivra
