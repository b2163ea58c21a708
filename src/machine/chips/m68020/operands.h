// Effective addresses: where an operand lies, reading it, and giving it a new value.
#pragma once

#include <concepts>
#include <cstdint>

#include "machine/chips/m68000/arithmetic.h"
#include "machine/chips/m68020/m68020.h"

namespace ivra::m68020 {

using namespace m68k;
using enum Mode;

constexpr unsigned reg_y(uint16_t opcode) {
    return opcode & 7;
}
// Takes opcode bits 9 to 11. For 0xD441, reg_x is 2 and reg_y is 1.
constexpr unsigned reg_x(uint16_t opcode) {
    return opcode >> 9 & 7;
}

// Bytes and words grow to longs by their sign.
template <class T>
constexpr uint32_t extend(T value) {
    // The signed cast comes first, so that widening copies the top bit: the byte 0x80 becomes
    // 0xFFFFFF80.
    return static_cast<uint32_t>(static_cast<std::make_signed_t<T>>(value));
}

template <std::unsigned_integral T>
T immediate(M68020Core& cpu) {
    // A byte still takes a whole word of the program, whose upper half is dropped. The first fetch
    // has its own statement, since C++ doesn't fix which side of | is evaluated first.
    const uint32_t word = cpu.fetch();
    if constexpr (sizeof(T) == 4)
        return word << 16 | cpu.fetch();
    else
        return static_cast<T>(word);
}

// --- Where an operand lies

// What (An)+ and -(An) move by: the stack stays even.
template <class T>
constexpr uint32_t stride(unsigned reg) {
    return sizeof(T) == 1 && reg == 7 ? 2 : sizeof(T);
}

// Behind a full extension word: nothing, a word or a long.
inline uint32_t displacement(M68020Core& cpu, unsigned size) {
    if (size < 2) return 0;
    return size == 2 ? extend(cpu.fetch()) : immediate<uint32_t>(cpu);
}

inline uint32_t indexed(M68020Core& cpu, uint32_t base) {
    const uint16_t extension = cpu.fetch();
    uint32_t index = cpu.regs.r[extension >> 12];
    // With bit 11 clear, only the low word of the index register counts, with its sign: 0x0001FFFF
    // means -1.
    if (!(extension & 0x0800)) index = extend(static_cast<uint16_t>(index));
    index <<= extension >> 9 & 3;
    if (!(extension & 0x0100)) return base + extend(static_cast<uint8_t>(extension)) + index;

    cpu.spend(2);
    // The base is dropped before the displacement is added. Otherwise, the displacement would be
    // lost too.
    if (extension & 0x0080) base = 0;
    if (extension & 0x0040) index = 0;
    base += displacement(cpu, extension >> 4 & 3);
    if ((extension & 3) == 0) return base + index;
    const uint32_t outer = displacement(cpu, extension & 3);
    // With base 0x1000, index 8 and outer 4, index_last reads the pointer at 0x1000 and adds 12.
    // Otherwise, the pointer is read at 0x1008 and 4 is added.
    const bool index_last = extension & 4;
    return index_last ? cpu.read<uint32_t>(base) + index + outer : cpu.read<uint32_t>(base + index) + outer;
}

// Call this once per operand, since it moves the register for (An)+ and -(An) and fetches any
// extension words.
template <class T>
uint32_t address_of(M68020Core& cpu, unsigned operand) {
    uint32_t& a = cpu.regs.a(operand & 7);
    // PC-relative operands count from their first extension word, so the PC is saved before a
    // fetch moves it.
    const uint32_t extension_address = cpu.regs.pc;
    switch (mode_of(operand)) {
        case Increment: a += stride<T>(operand & 7); return a - stride<T>(operand & 7);
        case Decrement: return a -= stride<T>(operand & 7);
        case Displaced: return a + extend(cpu.fetch());
        case Indexed: return indexed(cpu, a);
        case ShortAbsolute: return extend(cpu.fetch());
        case LongAbsolute: return immediate<uint32_t>(cpu);
        case PcDisplaced: return extension_address + extend(cpu.fetch());
        case PcIndexed: return indexed(cpu, extension_address);
        default: return a;
    }
}

// --- Reading and writing it

template <std::unsigned_integral T>
T read_operand(M68020Core& cpu, unsigned operand) {
    const Mode mode = mode_of(operand);
    // This relies on the two register modes coming first in Mode. Bit 3 of the operand then
    // selects the address registers in `r`.
    if (mode <= AddressRegister) return static_cast<T>(cpu.regs.r[operand & 15]);
    if (mode == Immediate) return immediate<T>(cpu);
    return cpu.read<T>(address_of<T>(cpu, operand));
}

template <std::unsigned_integral T>
void write_operand(M68020Core& cpu, unsigned operand, T value) {
    if (mode_of(operand) == DataRegister)
        set_low(cpu.regs.d(operand & 7), value);
    else
        cpu.write(address_of<T>(cpu, operand), value);
}

// Gives the operand the result of `operation`, and the processor its condition codes.
template <std::unsigned_integral T, class Operation>
void change_operand(M68020Core& cpu, unsigned operand, Operation operation) {
    const auto compute = [&](T value) {
        const Flagged<T> result = operation(value);
        cpu.set_ccr(result.ccr);
        return result.value;
    };
    if (mode_of(operand) == DataRegister) {
        uint32_t& d = cpu.regs.d(operand & 7);
        set_low(d, compute(static_cast<T>(d)));
    } else {
        // Both accesses share one computed address, so (An)+ moves its register a single time.
        const uint32_t address = address_of<T>(cpu, operand);
        cpu.write(address, compute(cpu.read<T>(address)));
    }
}

}  // namespace ivra::m68020
