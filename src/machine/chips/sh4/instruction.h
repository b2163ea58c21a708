// One table of SH-4 instructions. Decoder, interpreter, translator, disassembler and idle-loop analysis read
// its rows.
#pragma once

#include <cstdint>
#include <span>

namespace ivra {

class Sh4Core;

// How the operands lie in the instruction word.
enum class Sh4Form : uint8_t {
    None,
    N,          // n
    NM,         // n, m
    NImm,       // n, signed byte
    Imm,        // unsigned byte
    SignedImm,  // signed byte
    MDisp1,     // m, displacement in bytes: MOV.B with R0
    MDisp2,     // m, displacement in words: MOV.W with R0
    NMDisp4,    // n, m, displacement in longs
    GbrDisp1,   // displacement from GBR
    GbrDisp2,
    GbrDisp4,
    NPcDisp2,  // n, the address of a word behind PC
    NPcDisp4,  // n, the address of a long behind PC
    PcDisp4,   // the same for MOVA
    Target8,   // the branch's target
    Target12,
    NBank,   // n, m = a register of the other bank
    FvNFvM,  // first registers of two vectors
    FvN,
    DrN,
};

enum class Sh4Kind : uint8_t {
    Ordinary,
    PcRelative,     // not allowed in a delay slot, like all below
    Branch,         // BF, BT
    SlottedBranch,  // BF/S, BT/S: the slot runs in either case
    Jump,           // always taken, with a delay slot
    EndsBlock,      // what follows must be looked at afresh
};

// What a step comes to when its function returns.
enum class Sh4Flow : uint8_t {
    Next,      // the next instruction
    Stop,      // the next instruction, after the run loop has looked at interrupts, code and time
    Jump,      // PC is set
    SlotJump,  // PC is set; the next instruction is the delay slot
};

// A decoded instruction: operands taken out, PC-relative addresses absolute.
struct Sh4Op {
    Sh4Flow (*execute)(Sh4Core&, const Sh4Op&);
    uint32_t imm;
    uint8_t n;
    uint8_t m;
    uint8_t row;        // in sh4_instructions; 255 for an invalid word
    bool slot_refused;  // a branch whose delay slot holds what is not allowed there
};
static_assert(sizeof(Sh4Op) == 16);

struct Sh4Instruction {
    uint16_t mask;
    uint16_t value;
    const char* name;  // "MOV.L Rm,@(disp,Rn)"
    Sh4Form form;
    Sh4Kind kind;
    uint32_t effects;  // registers read and written, memory touched
    Sh4Flow (*execute)(Sh4Core&, const Sh4Op&);
};

// The first row that matches a word is its instruction.
std::span<const Sh4Instruction> sh4_instructions();

}  // namespace ivra
