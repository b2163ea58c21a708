// Moves that are the same on the 68000 and the 68020. operands.h says what `cpu` is.
#pragma once

#include <cstdint>
#include <utility>

#include "machine/chips/m68k/operands.h"

namespace ivra::m68k {

// --- Registers

template <class T>
void movea(auto& cpu, uint16_t opcode) {
    // A word is sign-extended, so 0x8000 loads 0xFFFF8000 and the whole address register changes.
    // The condition codes stay as they are.
    const uint32_t value = extend(read_operand<T>(cpu, opcode));
    cpu.regs.a(reg_x(opcode)) = value;
    cpu.prefetch();
}
void moveq(auto& cpu, uint16_t opcode) {
    const uint32_t value = extend(static_cast<uint8_t>(opcode));
    cpu.regs.d(reg_x(opcode)) = value;
    cpu.set_ccr(logic_flags(value, cpu.ccr()));
    cpu.prefetch();
}
void lea(auto& cpu, uint16_t opcode) {
    const uint32_t address = cpu.address_of(opcode, 2);
    cpu.regs.a(reg_x(opcode)) = address;
    if (is_indexed(opcode)) cpu.work(2);
    cpu.prefetch();
}
void pea(auto& cpu, uint16_t opcode) {
    const Mode mode = mode_of(opcode);
    const uint32_t address = cpu.address_of(opcode, 2);
    // For an absolute address the push comes before the prefetch, for the other modes after it.
    // This matters for the order of bus accesses on the 68000. On the 68020, prefetch() does
    // nothing.
    if (mode == ShortAbsolute || mode == LongAbsolute) {
        cpu.push(address);
        cpu.prefetch();
        return;
    }
    if (is_indexed(opcode)) cpu.work(2);
    cpu.prefetch();
    cpu.push(address);
}
template <unsigned x, unsigned y>
void exg(auto& cpu, uint16_t opcode) {
    // x and y are offsets into the 16 registers: 0 selects the data registers and 8 the address
    // registers.
    std::swap(cpu.regs.r[x + reg_x(opcode)], cpu.regs.r[y + reg_y(opcode)]);
    cpu.prefetch();
    cpu.work(2);
}

// --- Lists of registers. Bit n stands for register n, or for register 15 - n if the address is -(An).

template <class T>
void movem_to_memory(auto& cpu, uint16_t opcode) {
    // The list must be fetched first, because the address's own extension words follow it.
    const uint16_t list = cpu.fetch();
    uint32_t address = cpu.address_of(opcode, sizeof(T));
    for (unsigned n = 0; n < 16; ++n) {
        if (!(list >> n & 1)) continue;
        cpu.write(address, static_cast<T>(cpu.regs.r[n]));
        address += sizeof(T);
    }
    cpu.prefetch();
}
template <class T>
void movem_before(auto& cpu, uint16_t opcode) {
    const uint16_t list = cpu.fetch();
    // The register is changed only after the loop. If it is in the list itself, its old value is
    // stored.
    uint32_t address = cpu.regs.a(reg_y(opcode));
    for (unsigned n = 0; n < 16; ++n) {
        if (!(list >> n & 1)) continue;
        address -= sizeof(T);
        // Bit 0 is A7, which goes to the highest address. With longs, list 0x0003 and an address
        // of 0x1000, A7 is written at 0x0FFC and A6 at 0x0FF8.
        cpu.write_low_word_first(address, static_cast<T>(cpu.regs.r[15 - n]));
    }
    cpu.regs.a(reg_y(opcode)) = address;
    cpu.prefetch();
}
template <class T>
void movem_from_memory(auto& cpu, uint16_t opcode) {
    const uint16_t list = cpu.fetch();
    const bool increment = mode_of(opcode) == Increment;
    uint32_t address = increment ? cpu.regs.a(reg_y(opcode)) : cpu.address_of(opcode, sizeof(T));
    for (unsigned n = 0; n < 16; ++n) {
        if (!(list >> n & 1)) continue;
        // Words are sign-extended to the full register, for data registers too.
        cpu.regs.r[n] = extend(cpu.template read<T>(address, space_of(opcode)));
        address += sizeof(T);
    }
    cpu.read_one_more(address, space_of(opcode));
    // This comes after the loads, so if the address register is in the list, the final address
    // replaces the value loaded into it.
    if (increment) cpu.regs.a(reg_y(opcode)) = address;
    cpu.prefetch();
}

// Writes the value to every second byte in memory, highest byte first.
template <class T>
void movep_to_memory(auto& cpu, uint16_t opcode) {
    uint32_t address = cpu.regs.a(reg_y(opcode)) + extend(cpu.fetch());
    // A long uses shifts 24, 16, 8 and 0 at offsets 0, 2, 4 and 6; a word uses 8 and 0 at offsets
    // 0 and 2.
    for (int shift = width<T> - 8; shift >= 0; shift -= 8, address += 2)
        cpu.write(address, static_cast<uint8_t>(cpu.regs.d(reg_x(opcode)) >> shift));
    cpu.prefetch();
}
template <class T>
void movep_from_memory(auto& cpu, uint16_t opcode) {
    uint32_t address = cpu.regs.a(reg_y(opcode)) + extend(cpu.fetch());
    T value = 0;
    // The first byte read ends up highest: 0x12, then 0x34, gives 0x1234.
    for (unsigned n = 0; n < sizeof(T); ++n, address += 2)
        value = value << 8 | cpu.template read<uint8_t>(address);
    set_low(cpu.regs.d(reg_x(opcode)), value);
    cpu.prefetch();
}

// --- The stack

void unlk(auto& cpu, uint16_t opcode) {
    const uint32_t frame = cpu.regs.a(reg_y(opcode));
    const auto value = cpu.template read<uint32_t>(frame);
    // The stack pointer is set before the register, so that UNLK A7 ends with the value read from
    // the frame.
    cpu.regs.sp() = frame + 4;
    cpu.regs.a(reg_y(opcode)) = value;
    cpu.prefetch();
}

}  // namespace ivra::m68k
