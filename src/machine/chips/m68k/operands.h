// Finds, reads and changes the operands of an instruction.
//
// The 68000 and the 68020 share this code, so `cpu` is either an M68000Core or an M68020Core. work() and
// prefetch() reproduce the 68000's timing and the order of its bus accesses. They do nothing on the 68020.
#pragma once

#include <concepts>
#include <cstdint>
#include <type_traits>

#include "machine/chips/m68k/arithmetic.h"
#include "machine/chips/m68k/instruction.h"

namespace ivra::m68k {

using enum Mode;

// --- Properties of an effective address

constexpr bool is_indexed(unsigned operand) {
    const Mode mode = mode_of(operand);
    return mode == Indexed || mode == PcIndexed;
}
constexpr bool in_memory(unsigned operand) {
    const Mode mode = mode_of(operand);
    return mode > AddressRegister && mode != Immediate;
}
constexpr Space space_of(unsigned operand) {
    return mode_of(operand) >= PcDisplaced ? Space::Program : Space::Data;
}

// How much (An)+ and -(An) change the register. For a byte, the stack pointer changes by 2, so that it stays
// even.
constexpr uint32_t stride(unsigned operand, unsigned size) {
    return size == 1 && (operand & 7) == 7 ? 2 : size;
}

// --- Operands

// Sign-extends a byte or word to a long.
template <std::unsigned_integral T>
constexpr uint32_t extend(T value) {
    return static_cast<uint32_t>(static_cast<std::make_signed_t<T>>(value));
}

template <std::unsigned_integral T>
T immediate(auto& cpu) {
    const uint32_t word = cpu.fetch();
    if constexpr (sizeof(T) == 4)
        return word << 16 | cpu.fetch();
    else
        return static_cast<T>(word);
}

template <std::unsigned_integral T>
T read_operand(auto& cpu, unsigned operand) {
    const Mode mode = mode_of(operand);
    if (mode <= AddressRegister) return static_cast<T>(cpu.regs.r[operand & 15]);
    if (mode == Immediate) return immediate<T>(cpu);
    const uint32_t address = cpu.address_of(operand, sizeof(T));
    return cpu.template read<T>(address, space_of(operand));
}

// Replaces the operand with the result of `operation`, and sets the condition codes.
template <std::unsigned_integral T>
void change_operand(auto& cpu, unsigned operand, auto operation) {
    if (!in_memory(operand)) {
        uint32_t& d = cpu.regs.d(operand & 7);
        const Flagged<T> result = operation(static_cast<T>(d));
        cpu.set_ccr(result.ccr);
        cpu.prefetch();
        set_low(d, result.value);
        return;
    }
    const uint32_t address = cpu.address_of(operand, sizeof(T));
    const Flagged<T> result = operation(cpu.template read<T>(address));
    cpu.set_ccr(result.ccr);
    cpu.prefetch();
    cpu.write_low_word_first(address, result.value);
}

}  // namespace ivra::m68k
