// Effective addresses: where an operand lies, reading it, and giving it a new value.
#pragma once

#include <concepts>
#include <cstdint>
#include <type_traits>

#include "machine/chips/m68000/arithmetic.h"
#include "machine/chips/m68000/m68000.h"

namespace ivra::m68000 {

using namespace m68k;
using enum m68k::Mode;
using Space = M68000Core::Space;

constexpr unsigned reg_y(uint16_t opcode) {
    return opcode & 7;
}
constexpr unsigned reg_x(uint16_t opcode) {
    return opcode >> 9 & 7;
}

// Bytes and words grow to longs by their sign.
template <std::unsigned_integral T>
constexpr uint32_t extend(T value) {
    return static_cast<uint32_t>(static_cast<std::make_signed_t<T>>(value));
}

// What (An)+ and -(An) move by: the stack stays even.
template <class T>
constexpr uint32_t stride(unsigned reg) {
    return sizeof(T) == 1 && reg == 7 ? 2 : sizeof(T);
}

inline uint32_t indexed(M68000Core& cpu, uint32_t base, uint16_t extension) {
    uint32_t index = cpu.regs.r[extension >> 12];
    if (!(extension & 0x0800)) index = extend(static_cast<uint16_t>(index));
    return base + extend(static_cast<uint8_t>(extension)) + index;
}

// `last_word` fetches the last extension word: a jump leaves out what would follow it.
template <class T, uint16_t (M68000Core::*last_word)() = &M68000Core::fetch>
uint32_t address_of(M68000Core& cpu, unsigned operand) {
    const Mode mode = mode_of(operand);
    uint32_t& a = cpu.regs.a(operand & 7);
    const uint32_t base = mode < PcDisplaced ? a : cpu.regs.pc - 2;
    switch (mode) {
        case Increment:
            // Around a long the register moves last, so not at all when the access is refused.
            if (sizeof(T) != 4 || a % 2 == 0) a += stride<T>(operand & 7);
            return base;
        case Decrement: cpu.spend(2); return a -= stride<T>(operand & 7);
        case Displaced:
        case PcDisplaced: return base + extend((cpu.*last_word)());
        case Indexed:
        case PcIndexed: cpu.spend(2); return indexed(cpu, base, (cpu.*last_word)());
        case ShortAbsolute: return extend((cpu.*last_word)());
        case LongAbsolute: {
            const uint32_t high = cpu.fetch();
            return high << 16 | (cpu.*last_word)();
        }
        default: return base;
    }
}

template <class T>
T immediate(M68000Core& cpu) {
    const uint32_t word = cpu.fetch();
    if constexpr (sizeof(T) == 4)
        return word << 16 | cpu.fetch();
    else
        return static_cast<T>(word);
}

template <class T>
T read_operand(M68000Core& cpu, unsigned operand) {
    const Mode mode = mode_of(operand);
    if (mode <= AddressRegister) return static_cast<T>(cpu.regs.r[operand & 15]);
    if (mode == Immediate) return immediate<T>(cpu);
    const uint32_t address = address_of<T>(cpu, operand);
    return cpu.read<T>(address, mode >= PcDisplaced ? Space::Program : Space::Data);
}

constexpr bool is_indexed(unsigned operand) {
    const Mode mode = mode_of(operand);
    return mode == Indexed || mode == PcIndexed;
}
constexpr bool in_memory(unsigned operand) {
    const Mode mode = mode_of(operand);
    return mode > AddressRegister && mode != Immediate;
}

// Reads the operand and gives it the result of `operation`, and the condition codes with it.
template <class T, class Operation>
void change_operand(M68000Core& cpu, unsigned operand, Operation operation) {
    if (!in_memory(operand)) {
        uint32_t& reg = cpu.regs.d(operand & 7);
        const Flagged<T> result = operation(static_cast<T>(reg));
        cpu.set_ccr(result.ccr);
        cpu.prefetch();
        set_low(reg, result.value);
        return;
    }
    const uint32_t address = address_of<T>(cpu, operand);
    const Flagged<T> result = operation(cpu.read<T>(address));
    cpu.set_ccr(result.ccr);
    cpu.prefetch();
    cpu.write_low_word_first(address, result.value);
}

}  // namespace ivra::m68000
