// Jumps, calls and instructions for interrupts.
#pragma once

#include <cstdint>

#include "machine/chips/z80/z80.h"

namespace ivra::z80 {

// True for the prefixes DD and FD, which replace HL with IX or IY.
inline bool is_index_prefix(uint8_t opcode) {
    // The mask drops bit 5, the only bit in which DD and FD differ.
    return (opcode & 0xDF) == 0xDD;
}

// --- Jumps

// The number of the opcode's condition: NZ, Z, NC, C, PO, PE, P, M. JR has only the first four.
inline unsigned condition_number(uint8_t opcode) {
    // JR's conditions begin at opcode 0x20, so bit 5 is set and must be masked out: 0x38 >> 3 is
    // 7, which becomes 3 for C.
    return opcode >> 3 & (opcode < 0x40 ? 3 : 7);
}
inline bool condition(Z80Core& z80, uint8_t opcode) {
    constexpr uint8_t flags[4] = {flag_z, flag_c, flag_pv, flag_s};
    const unsigned number = condition_number(opcode);
    // Two conditions share each flag. The even number wants it clear and the odd one wants it set:
    // PO is 4, so P/V must be 0.
    return ((z80.regs.f() & flags[number >> 1]) != 0) == (number & 1);
}

inline void jump_to(Z80Core& z80, uint16_t address) {
    z80.regs.pc = z80.regs.wz = address;
}

inline void jp(Z80Core& z80, uint8_t) {
    jump_to(z80, z80.fetch_word());
}
inline void jp_condition(Z80Core& z80, uint8_t opcode) {
    // The address is fetched and kept in WZ even if the jump is not taken.
    z80.regs.wz = z80.fetch_word();
    if (condition(z80, opcode)) z80.regs.pc = z80.regs.wz;
}
inline void jp_hl(Z80Core& z80, uint8_t) {
    z80.regs.pc = z80.regs.hl;
}

inline void jr(Z80Core& z80, uint8_t) {
    const auto distance = static_cast<int8_t>(z80.fetch_byte());
    // The distance counts from the next instruction. At 0x1000, a distance byte of 0xFE gives
    // 0x1002 - 2, a jump to itself.
    jump_to(z80, z80.regs.pc + distance);
}
inline void jr_if(Z80Core& z80, bool taken) {
    if (taken) {
        z80.spend(5);
        jr(z80, 0);
    } else {
        // The distance must still be skipped, but WZ keeps its value.
        z80.fetch_byte();
    }
}
inline void jr_condition(Z80Core& z80, uint8_t opcode) {
    jr_if(z80, condition(z80, opcode));
}
inline void djnz(Z80Core& z80, uint8_t) {
    // B is decremented before the test, so a B of 0 wraps to 255 and gives 256 rounds.
    jr_if(z80, --z80.regs.b() != 0);
}

inline void call(Z80Core& z80, uint8_t) {
    // Fetching the address first moves PC to the return address that is pushed next.
    const uint16_t address = z80.fetch_word();
    z80.push(z80.regs.pc);
    jump_to(z80, address);
}
inline void call_condition(Z80Core& z80, uint8_t opcode) {
    if (condition(z80, opcode)) {
        z80.spend(7);
        call(z80, opcode);
    } else {
        z80.regs.wz = z80.fetch_word();
    }
}
inline void rst(Z80Core& z80, uint8_t opcode) {
    z80.push(z80.regs.pc);
    jump_to(z80, opcode & 0x38);
}
inline void ret(Z80Core& z80, uint8_t) {
    jump_to(z80, z80.pop());
}
inline void ret_condition(Z80Core& z80, uint8_t opcode) {
    if (!condition(z80, opcode)) return;
    z80.spend(6);
    ret(z80, opcode);
}

// --- Interrupts

inline void retn(Z80Core& z80, uint8_t opcode) {
    z80.regs.iff1 = z80.regs.iff2;
    ret(z80, opcode);
}
inline void di(Z80Core& z80, uint8_t) {
    z80.regs.iff1 = z80.regs.iff2 = false;
}
inline void ei(Z80Core& z80, uint8_t) {
    // A Z80 accepts no interrupt until the instruction after EI is done, so EI and RET can end a
    // handler without nesting.
    z80.regs.iff1 = z80.regs.iff2 = z80.regs.after_ei = true;
}
inline uint8_t interrupt_mode(uint8_t opcode) {
    // Bits 3 and 4 choose the mode: 0x56 gives index 2, which is mode 1.
    constexpr uint8_t modes[4] = {0, 0, 1, 2};
    return modes[opcode >> 3 & 3];
}
inline void im(Z80Core& z80, uint8_t opcode) {
    z80.regs.interrupt_mode = interrupt_mode(opcode);
}
inline void halt(Z80Core& z80, uint8_t) {
    z80.regs.halted = true;
}
inline void nop(Z80Core&, uint8_t) {}

}  // namespace ivra::z80
