// Instructions that move: data, addresses, lists of registers, the stack's frames.
#pragma once

#include <cstdint>
#include <utility>

#include "machine/chips/m68020/operands.h"

namespace ivra::m68020 {

// --- MOVE

constexpr unsigned move_destination(uint16_t opcode) {
    return (opcode >> 3 & 0x38) | reg_x(opcode);
}
template <class T>
void move(M68020Core& cpu, uint16_t opcode) {
    const T value = read_operand<T>(cpu, opcode);
    write_operand(cpu, move_destination(opcode), value);
    cpu.set_ccr(logic_flags(value, cpu.ccr()));
}
template <class T>
void movea(M68020Core& cpu, uint16_t opcode) {
    cpu.regs.a(reg_x(opcode)) = extend(read_operand<T>(cpu, opcode));
}
inline void moveq(M68020Core& cpu, uint16_t opcode) {
    const uint32_t value = extend(static_cast<uint8_t>(opcode));
    cpu.regs.d(reg_x(opcode)) = value;
    cpu.set_ccr(logic_flags(value, cpu.ccr()));
}
// The function codes of SFC and DFC name no other memory on these boards.
template <class T>
void moves(M68020Core& cpu, uint16_t opcode) {
    const uint16_t extension = cpu.fetch();
    const uint32_t address = address_of<T>(cpu, opcode);
    uint32_t& r = cpu.regs.r[extension >> 12];
    if (extension & 0x0800)
        cpu.write(address, static_cast<T>(r));
    else if (extension & 0x8000)
        r = extend(cpu.read<T>(address));
    else
        set_low(r, cpu.read<T>(address));
}

// --- Addresses

inline void lea(M68020Core& cpu, uint16_t opcode) {
    const uint32_t address = address_of<uint32_t>(cpu, opcode);
    cpu.regs.a(reg_x(opcode)) = address;
}
inline void pea(M68020Core& cpu, uint16_t opcode) {
    cpu.push(address_of<uint32_t>(cpu, opcode));
}

// --- Registers

template <unsigned x, unsigned y>
void exg(M68020Core& cpu, uint16_t opcode) {
    std::swap(cpu.regs.r[x + reg_x(opcode)], cpu.regs.r[y + reg_y(opcode)]);
}
inline void move_to_usp(M68020Core& cpu, uint16_t opcode) {
    cpu.regs.usp = cpu.regs.a(reg_y(opcode));
}
inline void move_from_usp(M68020Core& cpu, uint16_t opcode) {
    cpu.regs.a(reg_y(opcode)) = cpu.regs.usp;
}

// --- Lists of registers: bit n stands for register n, or 15 - n for -(An)

template <class T>
void movem_to_memory(M68020Core& cpu, uint16_t opcode) {
    const uint16_t list = cpu.fetch();
    uint32_t address = address_of<T>(cpu, opcode);
    for (unsigned n = 0; n < 16; ++n) {
        if (!(list >> n & 1)) continue;
        cpu.write(address, static_cast<T>(cpu.regs.r[n]));
        address += sizeof(T);
    }
}
template <class T>
void movem_before(M68020Core& cpu, uint16_t opcode) {
    const uint16_t list = cpu.fetch();
    uint32_t address = cpu.regs.a(reg_y(opcode));
    for (unsigned n = 0; n < 16; ++n)
        if (list >> n & 1) cpu.write(address -= sizeof(T), static_cast<T>(cpu.regs.r[15 - n]));
    cpu.regs.a(reg_y(opcode)) = address;
}
template <class T>
void movem_from_memory(M68020Core& cpu, uint16_t opcode) {
    const uint16_t list = cpu.fetch();
    const bool increment = mode_of(opcode) == Increment;
    uint32_t address = increment ? cpu.regs.a(reg_y(opcode)) : address_of<T>(cpu, opcode);
    for (unsigned n = 0; n < 16; ++n) {
        if (!(list >> n & 1)) continue;
        cpu.regs.r[n] = extend(cpu.read<T>(address));
        address += sizeof(T);
    }
    if (increment) cpu.regs.a(reg_y(opcode)) = address;
}

// Every second byte in memory, the highest first.
template <class T>
void movep_to_memory(M68020Core& cpu, uint16_t opcode) {
    uint32_t address = cpu.regs.a(reg_y(opcode)) + extend(cpu.fetch());
    for (int shift = width<T> - 8; shift >= 0; shift -= 8, address += 2)
        cpu.write<uint8_t>(address, cpu.regs.d(reg_x(opcode)) >> shift & 0xFF);
}
template <class T>
void movep_from_memory(M68020Core& cpu, uint16_t opcode) {
    uint32_t address = cpu.regs.a(reg_y(opcode)) + extend(cpu.fetch());
    T value = 0;
    for (unsigned n = 0; n < sizeof(T); ++n, address += 2) value = value << 8 | cpu.read<uint8_t>(address);
    set_low(cpu.regs.d(reg_x(opcode)), value);
}

// --- Frames on the stack

template <class T>
void link(M68020Core& cpu, uint16_t opcode) {
    const uint32_t size = extend(immediate<T>(cpu));
    uint32_t &a = cpu.regs.a(reg_y(opcode)), &sp = cpu.regs.sp();
    sp -= 4;
    cpu.write(sp, a);
    a = sp;
    sp += size;
}
inline void unlk(M68020Core& cpu, uint16_t opcode) {
    cpu.regs.sp() = cpu.regs.a(reg_y(opcode));
    const uint32_t value = cpu.pop();
    cpu.regs.a(reg_y(opcode)) = value;
}

// --- Comparing and swapping. What is found elsewhere than expected goes to the register that expected it.

template <class T>
void cas(M68020Core& cpu, uint16_t opcode) {
    const uint16_t extension = cpu.fetch();
    const uint32_t address = address_of<T>(cpu, opcode);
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
        set_low(second.expected, second.found);
        set_low(first.expected, first.found);  // one register for both keeps the first
    }
}

}  // namespace ivra::m68020
