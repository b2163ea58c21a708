// The table of SH-4 instructions that the decoder, interpreter, translator, disassembler and idle-loop
// analysis all use.
#pragma once

#include <cstdint>
#include <span>

namespace ivra {

class Sh4Core;

// Where the operands are in the instruction word.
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
    NPcDisp2,  // n, the address of a word after PC
    NPcDisp4,  // n, the address of a long after PC
    PcDisp4,   // the address of a long after PC, for MOVA
    Target8,   // the branch's target
    Target12,
    NBank,   // n, m; m is a register of the other bank
    FvNFvM,  // first registers of two vectors
    FvN,
    DrN,
};

enum class Sh4Kind : uint8_t {
    Ordinary,
    PcRelative,     // like Ordinary, but not allowed in a delay slot
    Branch,         // BF, BT
    SlottedBranch,  // BF/S, BT/S: the slot runs even if the branch is not taken
    Jump,           // always taken, with a delay slot
    EndsBlock,      // allowed in a slot; the next instruction starts a new block
};

constexpr bool sh4_has_slot(Sh4Kind kind) {
    return kind == Sh4Kind::SlottedBranch || kind == Sh4Kind::Jump;
}
constexpr bool sh4_is_branch(Sh4Kind kind) {
    return kind == Sh4Kind::Branch || sh4_has_slot(kind);
}
constexpr bool sh4_allowed_in_slot(Sh4Kind kind) {
    return kind == Sh4Kind::Ordinary || kind == Sh4Kind::EndsBlock;
}

// What to do after an instruction's function has returned.
enum class Sh4Flow : uint8_t {
    Next,      // run the next instruction
    Stop,      // check for interrupts, the slice's end and modified code, then run the next instruction
    Jump,      // continue at the branch's target, which is already in PC
    SlotJump,  // run the delay slot, then continue at the branch's target, which is already in PC
};

// A decoded instruction. PC-relative addresses are already absolute.
struct Sh4Op {
    uint32_t imm;
    uint8_t n;
    uint8_t m;
    uint16_t row;  // index in sh4_instructions()
};
static_assert(sizeof(Sh4Op) == 8);

// Bits for sets of registers. Bits 0 to 45 stand for the first 46 words of Sh4Registers, from r[0] to fr[15].
namespace sh4 {
inline constexpr uint64_t reg_pr = 1ull << 17, reg_gbr = 1ull << 18, reg_vbr = 1ull << 19;
inline constexpr uint64_t reg_dbr = 1ull << 20, reg_mach = 1ull << 21, reg_macl = 1ull << 22;
inline constexpr uint64_t reg_spc = 1ull << 23, reg_ssr = 1ull << 24, reg_sgr = 1ull << 25;
inline constexpr uint64_t reg_sr = 1ull << 26, reg_t = 1ull << 27, reg_fpul = 1ull << 28;
inline constexpr uint64_t reg_fpscr = 1ull << 29, reg_fr0 = 1ull << 30;
inline constexpr uint64_t reg_bank = 1ull << 46;  // any register of the other bank
inline constexpr uint64_t reg_xf = 1ull << 47;    // any register of the other FPU bank
inline constexpr uint64_t reg_memory = 1ull << 48;
}  // namespace sh4

// What one instruction reads and writes, as sets of the bits above.
struct Sh4Effects {
    uint64_t reads;
    uint64_t writes;
};

struct Sh4Instruction {
    uint16_t mask;
    uint16_t value;
    const char* name;  // "MOV.L Rm,@(disp,Rn)"
    Sh4Form form;
    Sh4Kind kind;
    Sh4Effects effects;  // with placeholders such as Rn, which sh4_effects() replaces
    Sh4Flow (*execute)(Sh4Core&, const Sh4Op&);
    // The most that the result changes when an integer operand rises by 1, for example 4 for SHLL2. For
    // floating-point operands, use 1.
    //
    // Use 0 if the result is not monotonic, or if you are not sure. The core may then skip fewer idle loops.
    // Operands with different signs are never compared, and a result may wrap around.
    uint32_t most_change = 0;
};

// The first row that matches a word is its instruction. The last row matches all other words.
std::span<const Sh4Instruction> sh4_instructions();

Sh4Op sh4_decode(uint16_t word, uint32_t address);

// Returns what an instruction reads and writes. This depends on the SZ and PR bits of `fpscr`.
Sh4Effects sh4_effects(const Sh4Op& op, uint32_t fpscr);

}  // namespace ivra
