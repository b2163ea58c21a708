// One table of Z80 instructions for each group of opcodes. Execution and the disassembler read the rows.
#pragma once

#include <cstdint>

#include "machine/chips/z80/registers.h"

namespace ivra {

class Z80Core;

enum class Z80Group : uint8_t { Base, Bits, Extended };  // no prefix, CB, ED

// How an instruction uses HL, and so what a DD or FD prefix changes.
enum class Z80Hl : uint8_t {
    Unused,    // DD and FD change nothing
    Register,  // IX or IY replaces HL, and its halves replace H and L
    Memory,    // (IX+d) or (IY+d) replaces (HL)
};

struct Z80Instruction {
    uint8_t mask;
    uint8_t value;
    const char* name;  // "LD d,(HL)": small letters are operands
    uint8_t cycles;    // T-states, including a CB or ED prefix; taken branches add more
    Z80Hl hl;
    void (*execute)(Z80Core&, uint8_t opcode);
};

// The first row that matches an opcode is its instruction.
const Z80Instruction& z80_instruction(Z80Group group, uint8_t opcode);

}  // namespace ivra
