// Branches, status registers and traps.
#pragma once

#include <cstdint>

#include "machine/chips/arm7/moves.h"

namespace ivra::arm7 {

// --- Branches

constexpr uint32_t branch_distance(uint32_t word) {
    // The field counts words from R15, which is 8 bytes ahead. 0xFFFFFE means -2 words, or -8
    // bytes, so the instruction branches to itself.
    return static_cast<uint32_t>(sign_extend(word & 0xFFFFFF, 24)) * 4;
}
inline uint32_t b(Arm7Core& arm, uint32_t word) {
    arm.regs.jump(arm.regs.r[15] + branch_distance(word));
    return 3;
}
inline uint32_t bl(Arm7Core& arm, uint32_t word) {
    // The return address is the next instruction. It must be saved before b() changes R15.
    arm.regs.r[14] = arm.regs.pc();
    return b(arm, word);
}
inline uint32_t bx(Arm7Core& arm, uint32_t word) {
    const uint32_t target = arm.regs.r[reg(word, 0)];
    // Only reported to the watcher: the jump still happens, and the core stays in ARM state.
    if (target & 1) arm.notice("thumb entry refused", target);
    arm.regs.jump(target);
    return 3;
}

// --- Status registers

inline uint32_t mrs(Arm7Core& arm, uint32_t word) {
    const uint32_t* spsr = arm.regs.spsr();
    // In a mode without an SPSR, this reads the CPSR instead.
    load_register(arm, reg(word, 12), bit(word, 22) && spsr ? *spsr : arm.regs.cpsr);
    return 1;
}

// The bits that MSR writes. In the top byte, it only writes the flags.
constexpr uint32_t msr_fields(uint32_t word) {
    return (bit(word, 16) ? 0x000000FF : 0) | (bit(word, 17) ? 0x0000FF00 : 0) |
           (bit(word, 18) ? 0x00FF0000 : 0) | (bit(word, 19) ? all_flags : 0);
}
template <Form form>
uint32_t msr(Arm7Core& arm, uint32_t word) {
    Arm7Registers& regs = arm.regs;
    const uint32_t value = second_operand<form>(regs, word, false).value;
    uint32_t fields = msr_fields(word);
    if (!bit(word, 22)) {
        // User mode can change the flags, but not its mode or the interrupt masks.
        if (regs.mode() == user) fields &= all_flags;
        // Goes through set_cpsr(), which reports illegal modes and drops the Thumb bit.
        arm.set_cpsr((regs.cpsr & ~fields) | (value & fields));
    } else if (uint32_t* spsr = regs.spsr()) {
        *spsr = (*spsr & ~fields) | (value & fields);
    }
    return 1;
}

// --- Traps

inline uint32_t swi(Arm7Core& arm, uint32_t) {
    // R14 gets the address after the SWI, so the handler returns behind it.
    return arm.enter_exception(supervisor, 0x08, arm.regs.pc());
}
inline uint32_t udf(Arm7Core& arm, uint32_t word) {
    arm.notice("undefined", word);
    return arm.enter_exception(undefined, 0x04, arm.regs.pc());
}

}  // namespace ivra::arm7
