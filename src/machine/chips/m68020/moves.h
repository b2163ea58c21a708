// Moves that the 68000 lacks or does differently. m68k/moves.h contains the shared moves.
#pragma once

#include <concepts>
#include <cstdint>

#include "machine/chips/m68020/m68020.h"
#include "machine/chips/m68k/moves.h"

namespace ivra::m68020 {

using namespace m68k;

// --- MOVE

template <std::unsigned_integral T>
void write_operand(M68020Core& cpu, unsigned operand, T value) {
    if (mode_of(operand) == DataRegister)
        set_low(cpu.regs.d(operand & 7), value);
    else
        cpu.write(cpu.address_of(operand, sizeof(T)), value);
}
template <class T>
void move(M68020Core& cpu, uint16_t opcode) {
    const T value = read_operand<T>(cpu, opcode);
    write_operand(cpu, move_destination(opcode), value);
    cpu.set_ccr(logic_flags(value, cpu.ccr()));
}

// Ignores the function codes in SFC and DFC, since the emulated boards have only one address space.
template <class T>
void moves(M68020Core& cpu, uint16_t opcode) {
    const uint16_t extension = cpu.fetch();
    const uint32_t address = cpu.address_of(opcode, sizeof(T));
    uint32_t& r = cpu.regs.r[extension >> 12];
    if (extension & 0x0800)
        cpu.write(address, static_cast<T>(r));
    else if (extension & 0x8000)
        r = extend(cpu.read<T>(address));
    else
        set_low(r, cpu.read<T>(address));
}

// --- The user stack pointer, and stack frames

inline void move_to_usp(M68020Core& cpu, uint16_t opcode) {
    cpu.regs.usp = cpu.regs.a(reg_y(opcode));
}
inline void move_from_usp(M68020Core& cpu, uint16_t opcode) {
    cpu.regs.a(reg_y(opcode)) = cpu.regs.usp;
}

template <class T>
void link(M68020Core& cpu, uint16_t opcode) {
    const uint32_t size = extend(immediate<T>(cpu));
    uint32_t &a = cpu.regs.a(reg_y(opcode)), &sp = cpu.regs.sp();
    sp -= 4;
    cpu.write(sp, a);
    a = sp;
    sp += size;
}

// --- CAS and CAS2. CAS compares Dc with a value in memory. If they are equal, Du is written to memory.
// Otherwise, Dc is loaded from memory.

template <class T>
void cas(M68020Core& cpu, uint16_t opcode) {
    const uint16_t extension = cpu.fetch();
    const uint32_t address = cpu.address_of(opcode, sizeof(T));
    const T found = cpu.read<T>(address);
    uint32_t& expected = cpu.regs.d(extension & 7);
    cpu.set_ccr(compare_flags(found, static_cast<T>(expected), cpu.ccr()));
    if (cpu.ccr() & flag_z)
        cpu.write(address, static_cast<T>(cpu.regs.d(extension >> 6 & 7)));
    else
        set_low(expected, found);
}
template <class T>
void cas2(M68020Core& cpu, uint16_t) {
    struct Place {
        uint32_t address;
        uint32_t& expected;
        uint32_t& replacement;
        T found = 0;
    };
    const auto next_place = [&] {
        const uint16_t extension = cpu.fetch();
        return Place{cpu.regs.r[extension >> 12], cpu.regs.d(extension & 7), cpu.regs.d(extension >> 6 & 7)};
    };
    Place first = next_place(), second = next_place();
    first.found = cpu.read<T>(first.address);
    second.found = cpu.read<T>(second.address);
    cpu.set_ccr(compare_flags(first.found, static_cast<T>(first.expected), cpu.ccr()));
    if (cpu.ccr() & flag_z)
        cpu.set_ccr(compare_flags(second.found, static_cast<T>(second.expected), cpu.ccr()));
    if (cpu.ccr() & flag_z) {
        cpu.write(first.address, static_cast<T>(first.replacement));
        cpu.write(second.address, static_cast<T>(second.replacement));
    } else {
        // Keep this order. If the instruction names the same register twice, the register must contain
        // `first.found` in the end.
        set_low(second.expected, second.found);
        set_low(first.expected, first.found);
    }
}

}  // namespace ivra::m68020
