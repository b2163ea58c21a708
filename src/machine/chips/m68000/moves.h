// Instructions that move: data, addresses, lists of registers, the stack's frames.
#pragma once

#include <cstdint>
#include <utility>

#include "machine/chips/m68000/operands.h"

namespace ivra::m68000 {

// --- MOVE

template <class T>
void move(M68000Core& cpu, uint16_t opcode) {
    const T value = read_operand<T>(cpu, opcode);
    const unsigned destination = (opcode >> 3 & 0x38) | reg_x(opcode);
    cpu.set_ccr(logic_flags(value, cpu.ccr()));
    switch (mode_of(destination)) {
        case DataRegister:
            set_low(cpu.regs.d(reg_x(opcode)), value);
            cpu.prefetch();
            break;
        case Decrement: {
            uint32_t& a = cpu.regs.a(reg_x(opcode));
            const uint32_t address = a - stride<T>(reg_x(opcode));
            if (sizeof(T) != 4) a = address;
            cpu.prefetch();
            cpu.write_low_word_first(address, value);
            a = address;
            break;
        }
        case Increment: {
            uint32_t& a = cpu.regs.a(reg_x(opcode));
            cpu.write(a, value);
            a += stride<T>(reg_x(opcode));
            cpu.prefetch();
            break;
        }
        case LongAbsolute: {
            // What was read from memory is written before the next word is fetched.
            const uint32_t high = cpu.fetch();
            const uint32_t address = high << 16 | cpu.regs.irc;
            if (!in_memory(opcode)) cpu.fetch();
            cpu.write(address, value);
            if (in_memory(opcode)) cpu.fetch();
            cpu.prefetch();
            break;
        }
        default:
            cpu.write(address_of<T>(cpu, destination), value);
            cpu.prefetch();
            break;
    }
}
template <class T>
void movea(M68000Core& cpu, uint16_t opcode) {
    const uint32_t value = extend(read_operand<T>(cpu, opcode));
    cpu.regs.a(reg_x(opcode)) = value;
    cpu.prefetch();
}
inline void moveq(M68000Core& cpu, uint16_t opcode) {
    const uint32_t value = static_cast<int8_t>(opcode);
    cpu.regs.d(reg_x(opcode)) = value;
    cpu.set_ccr(logic_flags(value, cpu.ccr()));
    cpu.prefetch();
}

// --- Addresses

inline void lea(M68000Core& cpu, uint16_t opcode) {
    const uint32_t address = address_of<uint16_t>(cpu, opcode);
    cpu.regs.a(reg_x(opcode)) = address;
    if (is_indexed(opcode)) cpu.spend(2);
    cpu.prefetch();
}
inline void pea(M68000Core& cpu, uint16_t opcode) {
    const Mode mode = mode_of(opcode);
    const uint32_t address = address_of<uint16_t>(cpu, opcode);
    if (mode == ShortAbsolute || mode == LongAbsolute) {
        cpu.push(address);
        cpu.prefetch();
        return;
    }
    if (is_indexed(opcode)) cpu.spend(2);
    cpu.prefetch();
    cpu.push(address);
}

// --- Registers

template <unsigned x, unsigned y>
void exg(M68000Core& cpu, uint16_t opcode) {
    std::swap(cpu.regs.r[x + reg_x(opcode)], cpu.regs.r[y + reg_y(opcode)]);
    cpu.prefetch();
    cpu.spend(2);
}
inline void move_to_usp(M68000Core& cpu, uint16_t opcode) {
    cpu.regs.other_sp = cpu.regs.a(reg_y(opcode));
    cpu.prefetch();
}
inline void move_from_usp(M68000Core& cpu, uint16_t opcode) {
    cpu.regs.a(reg_y(opcode)) = cpu.regs.other_sp;
    cpu.prefetch();
}

// --- Lists of registers: bit n stands for register n, or 15 - n for -(An)

template <class T>
void movem_to_memory(M68000Core& cpu, uint16_t opcode) {
    const uint16_t list = cpu.fetch();
    uint32_t address = address_of<T>(cpu, opcode);
    for (unsigned n = 0; n < 16; ++n) {
        if (!(list >> n & 1)) continue;
        cpu.write(address, static_cast<T>(cpu.regs.r[n]));
        address += sizeof(T);
    }
    cpu.prefetch();
}
template <class T>
void movem_before(M68000Core& cpu, uint16_t opcode) {
    const uint16_t list = cpu.fetch();
    uint32_t address = cpu.regs.a(reg_y(opcode));
    for (unsigned n = 0; n < 16; ++n) {
        if (!(list >> n & 1)) continue;
        address -= sizeof(T);
        cpu.write_low_word_first(address, static_cast<T>(cpu.regs.r[15 - n]));
    }
    cpu.regs.a(reg_y(opcode)) = address;
    cpu.prefetch();
}
// One more word is read than the registers need.
template <class T>
void movem_from_memory(M68000Core& cpu, uint16_t opcode) {
    const Mode mode = mode_of(opcode);
    const Space space = mode >= PcDisplaced ? Space::Program : Space::Data;
    const uint16_t list = cpu.fetch();
    uint32_t address = mode == Increment ? cpu.regs.a(reg_y(opcode)) : address_of<T>(cpu, opcode);
    for (unsigned n = 0; n < 16; ++n) {
        if (!(list >> n & 1)) continue;
        cpu.regs.r[n] = extend(cpu.read<T>(address, space));
        address += sizeof(T);
    }
    cpu.read<uint16_t>(address, space);
    if (mode == Increment) cpu.regs.a(reg_y(opcode)) = address;
    cpu.prefetch();
}

// Every second byte in memory, the highest first.
template <class T>
void movep_to_memory(M68000Core& cpu, uint16_t opcode) {
    uint32_t address = cpu.regs.a(reg_y(opcode)) + extend(cpu.fetch());
    for (int shift = 8 * sizeof(T) - 8; shift >= 0; shift -= 8, address += 2)
        cpu.write<uint8_t>(address, cpu.regs.d(reg_x(opcode)) >> shift & 0xFF);
    cpu.prefetch();
}
template <class T>
void movep_from_memory(M68000Core& cpu, uint16_t opcode) {
    uint32_t address = cpu.regs.a(reg_y(opcode)) + extend(cpu.fetch());
    T value = 0;
    for (unsigned n = 0; n < sizeof(T); ++n, address += 2) value = value << 8 | cpu.read<uint8_t>(address);
    set_low(cpu.regs.d(reg_x(opcode)), value);
    cpu.prefetch();
}

// --- Frames on the stack

inline void link(M68000Core& cpu, uint16_t opcode) {
    const uint32_t size = extend(cpu.fetch()), value = cpu.regs.a(reg_y(opcode));
    cpu.push(value);
    cpu.regs.a(reg_y(opcode)) = cpu.regs.sp();
    cpu.regs.sp() += size;
    cpu.prefetch();
}
inline void unlk(M68000Core& cpu, uint16_t opcode) {
    const uint32_t frame = cpu.regs.a(reg_y(opcode)), value = cpu.read<uint32_t>(frame);
    cpu.regs.sp() = frame + 4;
    cpu.regs.a(reg_y(opcode)) = value;
    cpu.prefetch();
}

}  // namespace ivra::m68000
