// Branches, repetition, interrupts and power.
#pragma once

#include <cstdint>

#include "machine/chips/tms32031/conditions.h"
#include "machine/chips/tms32031/operands.h"

namespace ivra::tms32031 {

inline bool branch_condition(Tms32031& dsp, uint32_t word) {
    return condition_holds(dsp.regs.status(), bits(word, 16, 5));
}

// --- Branches

inline void jump(Tms32031& dsp, uint32_t target) {
    dsp.jump(target);
    dsp.spend(3);
}
inline void call(Tms32031& dsp, uint32_t target) {
    dsp.push(dsp.regs.pc);
    jump(dsp, target);
}

inline void br(Tms32031& dsp, uint32_t word) {
    jump(dsp, word);
}
inline void brd(Tms32031& dsp, uint32_t word) {
    dsp.branch_delayed(true, word);
}
inline void call_address(Tms32031& dsp, uint32_t word) {
    call(dsp, word);
}

// Returns the distance from the next instruction to the target.
constexpr uint32_t branch_distance(uint32_t word) {
    // A delayed branch contains the distance from its third delay slot. The next instruction is its first
    // delay slot, so the third is 2 words further on.
    return static_cast<uint32_t>(sign_extend(word, 16)) + (bit(word, 21) ? 2 : 0);
}
inline uint32_t branch_target(const Tms32031Registers& regs, uint32_t word) {
    return bit(word, 25) ? regs.pc + branch_distance(word) : regs.r[word & 31];
}
inline void branch(Tms32031& dsp, uint32_t word, bool taken) {
    const uint32_t target = branch_target(dsp.regs, word);
    if (bit(word, 21))
        dsp.branch_delayed(taken, target);
    else if (taken)
        jump(dsp, target);
}
inline void bcond(Tms32031& dsp, uint32_t word) {
    branch(dsp, word, branch_condition(dsp, word));
}
// The counter has 24 bits, and the loop ends when it reaches -1.
inline void dbcond(Tms32031& dsp, uint32_t word) {
    uint32_t& counter = dsp.regs.r[reg_ar0 + bits(word, 22, 3)];
    counter = (counter & 0xFF000000) | ((counter - 1) & 0x00FFFFFF);
    branch(dsp, word, branch_condition(dsp, word) && !bit(counter, 23));
}
inline void callcond(Tms32031& dsp, uint32_t word) {
    if (branch_condition(dsp, word)) call(dsp, branch_target(dsp.regs, word));
}

inline void retscond(Tms32031& dsp, uint32_t word) {
    if (branch_condition(dsp, word)) jump(dsp, dsp.pop());
}

// --- Interrupts and traps

inline void reticond(Tms32031& dsp, uint32_t word) {
    if (!branch_condition(dsp, word)) return;
    jump(dsp, dsp.pop());
    dsp.regs.status() |= status_interrupts;
    dsp.take_interrupt();
}
inline void trapcond(Tms32031& dsp, uint32_t word) {
    if (!branch_condition(dsp, word)) return;
    call(dsp, dsp.boot_word(bits(word, 0, 6)));
    dsp.spend(1);
    dsp.regs.status() &= ~status_interrupts;
}
inline void idle(Tms32031& dsp, uint32_t) {
    dsp.wait_for_interrupt();
}
inline void iack(Tms32031& dsp, uint32_t, uint32_t address) {
    dsp.end_list(address);
    dsp.read(address);
}

// --- Repetition

inline void rptb(Tms32031& dsp, uint32_t word) {
    dsp.regs.r[reg_rs] = dsp.regs.pc;
    dsp.regs.r[reg_re] = bits(word, 0, 24);
    dsp.regs.status() |= status_repeat;
    dsp.spend(3);
}
inline void rpts(Tms32031& dsp, uint32_t, uint32_t count) {
    dsp.repeat_next(count);
    dsp.spend(3);
}

// --- Others

inline void touch(Tms32031& dsp, uint32_t, uint32_t address) {
    dsp.read(address);
}
inline void set_power(Tms32031& dsp, uint32_t word) {
    dsp.set_low_power(bit(word, 0));
}

}  // namespace ivra::tms32031
