// One table of Z80 instructions for each group of opcodes. Execution and the disassembler read the rows.
#pragma once

#include <cstdint>

#include "machine/chips/z80/registers.h"

namespace ivra {

class Z80Core;

enum class Z80Group : uint8_t { Base, Bits, Extended };  // no prefix, prefix CB, prefix ED

// How an instruction uses HL. This decides what the prefixes DD and FD change.
enum class Z80Hl : uint8_t {
    Unused,    // DD and FD change nothing
    Register,  // IX or IY replaces HL, and its halves replace H and L
    Memory,    // (IX+d) or (IY+d) replaces (HL)
};

struct Z80Instruction {
    uint8_t mask;
    uint8_t value;
    const char* name;  // such as "LD d,(HL)"; lower-case letters are operands
    uint8_t cycles;    // T-states, including a CB or ED prefix; taken branches add more
    Z80Hl hl;
    void (*execute)(Z80Core&, uint8_t opcode);
};

// Returns the first row that matches `opcode`.
const Z80Instruction& z80_instruction(Z80Group group, uint8_t opcode);

}  // namespace ivra
