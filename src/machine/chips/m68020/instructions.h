// The table of 68020 instructions, which the core and the disassembler use.
#pragma once

#include "machine/chips/m68k/instruction.h"

namespace ivra {

class M68020Core;
using M68020Instruction = m68k::Instruction<M68020Core>;

// Returns the ILLEGAL row for unknown opcodes.
const M68020Instruction& m68020_instruction(uint16_t opcode);

const m68k::Functions<M68020Core>& m68020_functions();

}  // namespace ivra
