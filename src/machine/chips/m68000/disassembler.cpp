/*
 * Looks up the opcode's row in the table that also drives execution, and has Disassembly write its
 * name with operands.
 */
#include "machine/chips/m68000/disassembler.h"

#include "machine/chips/m68000/instructions.h"
#include "machine/chips/m68k/disassembly.h"

namespace ivra {

M68kText m68000_disassemble(std::span<const uint8_t> code, uint32_t address) {
    m68k::Disassembly disassembly(code, address);
    return disassembly.write(m68000_instruction(disassembly.opcode()).name);
}

}  // namespace ivra
