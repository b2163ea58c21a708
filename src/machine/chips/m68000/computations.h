// Instructions that compute: sums, logic, comparing, decimal numbers, products, shifts, single bits.
#pragma once

#include <bit>
#include <cstdint>
#include <cstdlib>

#include "machine/chips/m68000/operands.h"

namespace ivra::m68000 {

// --- Two operands: the destination x and y

template <class T>
using Operation = Flagged<T> (*)(T x, T y, uint8_t ccr);

template <class T, Operation<T> operation>
void operand_to_register(M68000Core& cpu, uint16_t opcode) {
    const T y = read_operand<T>(cpu, opcode);
    uint32_t& x = cpu.regs.d(reg_x(opcode));
    const Flagged<T> result = operation(static_cast<T>(x), y, cpu.ccr());
    cpu.set_ccr(result.ccr);
    cpu.prefetch();
    set_low(x, result.value);
    if (sizeof(T) == 4) cpu.spend(in_memory(opcode) ? 2 : 4);
}

template <class T, Operation<T> operation>
void change_by(M68000Core& cpu, uint16_t opcode, T y) {
    change_operand<T>(cpu, opcode, [&](T x) { return operation(x, y, cpu.ccr()); });
    if (sizeof(T) == 4 && !in_memory(opcode)) cpu.spend(4);
}
template <class T, Operation<T> operation>
void register_to_operand(M68000Core& cpu, uint16_t opcode) {
    change_by<T, operation>(cpu, opcode, static_cast<T>(cpu.regs.d(reg_x(opcode))));
}
template <class T, Operation<T> operation>
void immediate_to_operand(M68000Core& cpu, uint16_t opcode) {
    change_by<T, operation>(cpu, opcode, immediate<T>(cpu));
}
// 1 to 8 in three bits.
constexpr unsigned quick(uint16_t opcode) {
    return reg_x(opcode) != 0 ? reg_x(opcode) : 8;
}
template <class T, Operation<T> operation>
void quick_to_operand(M68000Core& cpu, uint16_t opcode) {
    change_by<T, operation>(cpu, opcode, static_cast<T>(quick(opcode)));
}

// Address registers change as a whole, and no condition code with them.
template <int sign>
void quick_to_address(M68000Core& cpu, uint16_t opcode) {
    cpu.prefetch();
    cpu.regs.a(reg_y(opcode)) += sign * quick(opcode);
    cpu.spend(4);
}
template <class T, int sign>
void operand_to_address(M68000Core& cpu, uint16_t opcode) {
    const uint32_t y = extend(read_operand<T>(cpu, opcode));
    cpu.prefetch();
    cpu.regs.a(reg_x(opcode)) += sign * y;
    cpu.spend(sizeof(T) == 4 && in_memory(opcode) ? 2 : 4);
}

// --- Pieces of long numbers, Dy,Dx or -(Ay),-(Ax). In registers they are as all others.

template <class T>
T read_before(M68000Core& cpu, unsigned reg) {
    uint32_t& a = cpu.regs.a(reg);
    if constexpr (sizeof(T) == 4) {
        const uint32_t low = cpu.read<uint16_t>(a - 2), high = cpu.read<uint16_t>(a - 4);
        a -= 4;
        return high << 16 | low;
    } else {
        a -= stride<T>(reg);
        return cpu.read<T>(a);
    }
}
template <class T, Operation<T> operation>
void memory_piece(M68000Core& cpu, uint16_t opcode) {
    cpu.spend(2);
    const T y = read_before<T>(cpu, reg_y(opcode));
    const T x = read_before<T>(cpu, reg_x(opcode));
    const Flagged<T> result = operation(x, y, cpu.ccr());
    cpu.set_ccr(result.ccr);
    const uint32_t address = cpu.regs.a(reg_x(opcode));
    if constexpr (sizeof(T) == 4) {
        cpu.write<uint16_t>(address + 2, result.value & 0xFFFF);
        cpu.prefetch();
        cpu.write<uint16_t>(address, result.value >> 16);
    } else {
        cpu.prefetch();
        cpu.write<T>(address, result.value);
    }
}
template <Operation<uint8_t> operation>
void decimal_registers(M68000Core& cpu, uint16_t opcode) {
    operand_to_register<uint8_t, operation>(cpu, opcode);
    cpu.spend(2);
}

// --- Comparing

template <class T>
void compare(M68000Core& cpu, T x, T y) {
    cpu.set_ccr(compare_flags<T>(x, y, cpu.ccr()));
    cpu.prefetch();
}
template <class T>
void cmp(M68000Core& cpu, uint16_t opcode) {
    const T y = read_operand<T>(cpu, opcode);
    compare(cpu, static_cast<T>(cpu.regs.d(reg_x(opcode))), y);
    if (sizeof(T) == 4) cpu.spend(2);
}
template <class T>
void cmpa(M68000Core& cpu, uint16_t opcode) {
    const uint32_t y = extend(read_operand<T>(cpu, opcode));
    compare(cpu, cpu.regs.a(reg_x(opcode)), y);
    cpu.spend(2);
}
template <class T>
void cmpi(M68000Core& cpu, uint16_t opcode) {
    const T y = immediate<T>(cpu);
    compare(cpu, read_operand<T>(cpu, opcode), y);
    if (sizeof(T) == 4 && !in_memory(opcode)) cpu.spend(2);
}
// Ay moves on with each word that is read, Ax with the whole.
template <class T>
void cmpm(M68000Core& cpu, uint16_t opcode) {
    constexpr unsigned increment = 0x18;
    const unsigned y_operand = increment | reg_y(opcode);
    T y;
    if constexpr (sizeof(T) == 4) {
        const uint32_t high = read_operand<uint16_t>(cpu, y_operand);
        y = high << 16 | read_operand<uint16_t>(cpu, y_operand);
    } else {
        y = read_operand<T>(cpu, y_operand);
    }
    compare(cpu, read_operand<T>(cpu, increment | reg_x(opcode)), y);
}
template <class T>
void tst(M68000Core& cpu, uint16_t opcode) {
    cpu.set_ccr(logic_flags(read_operand<T>(cpu, opcode), cpu.ccr()));
    cpu.prefetch();
}

// --- One operand

template <class T>
constexpr Flagged<T> negate(T x, uint8_t ccr) {
    return subtract<T>(0, x, ccr);
}
template <class T>
constexpr Flagged<T> negate_extended(T x, uint8_t ccr) {
    return subtract_extended<T>(0, x, ccr);
}
template <class T>
constexpr Flagged<T> clear(T, uint8_t ccr) {
    return {0, logic_flags<T>(0, ccr)};
}
template <class T>
constexpr Flagged<T> invert(T x, uint8_t ccr) {
    const T value = ~x;
    return {value, logic_flags(value, ccr)};
}
template <class T, Flagged<T> (*operation)(T x, uint8_t ccr)>
void change(M68000Core& cpu, uint16_t opcode) {
    change_operand<T>(cpu, opcode, [&](T x) { return operation(x, cpu.ccr()); });
    if (sizeof(T) == 4 && !in_memory(opcode)) cpu.spend(2);
}
inline void nbcd(M68000Core& cpu, uint16_t opcode) {
    change_operand<uint8_t>(cpu, opcode, [&](uint8_t x) { return subtract_decimal(0, x, cpu.ccr()); });
    if (!in_memory(opcode)) cpu.spend(2);
}
template <class T>
void ext(M68000Core& cpu, uint16_t opcode) {
    uint32_t& d = cpu.regs.d(reg_y(opcode));
    const T value = sizeof(T) == 2 ? static_cast<int8_t>(d) : static_cast<int16_t>(d);
    set_low(d, value);
    cpu.set_ccr(logic_flags(value, cpu.ccr()));
    cpu.prefetch();
}
inline void swap(M68000Core& cpu, uint16_t opcode) {
    uint32_t& d = cpu.regs.d(reg_y(opcode));
    d = std::rotl(d, 16);
    cpu.set_ccr(logic_flags(d, cpu.ccr()));
    cpu.prefetch();
}
// The processor keeps the bus between reading and writing, so the word behind is fetched last.
inline void tas(M68000Core& cpu, uint16_t opcode) {
    if (!in_memory(opcode)) {
        uint32_t& d = cpu.regs.d(reg_y(opcode));
        cpu.set_ccr(logic_flags(static_cast<uint8_t>(d), cpu.ccr()));
        d |= 0x80;
    } else {
        const uint32_t address = address_of<uint8_t>(cpu, opcode);
        const auto value = cpu.read<uint8_t>(address);
        cpu.set_ccr(logic_flags(value, cpu.ccr()));
        cpu.spend(2);
        cpu.write<uint8_t>(address, value | 0x80);
    }
    cpu.prefetch();
}

// --- Products and quotients

inline void set_product(M68000Core& cpu, uint16_t opcode, uint32_t product, uint16_t steps) {
    cpu.regs.d(reg_x(opcode)) = product;
    cpu.set_ccr(logic_flags(product, cpu.ccr()));
    cpu.prefetch();
    cpu.spend(34 + 2 * std::popcount(steps));
}
inline void mulu(M68000Core& cpu, uint16_t opcode) {
    const auto y = read_operand<uint16_t>(cpu, opcode);
    set_product(cpu, opcode, (cpu.regs.d(reg_x(opcode)) & 0xFFFF) * y, y);
}
inline void muls(M68000Core& cpu, uint16_t opcode) {
    const auto x = static_cast<uint16_t>(cpu.regs.d(reg_x(opcode)));
    const auto y = read_operand<uint16_t>(cpu, opcode);
    set_product(cpu, opcode, extend(x) * extend(y), y ^ y << 1);
}

inline void divide_by_zero(M68000Core& cpu) {
    cpu.set_ccr((cpu.ccr() & flag_x) | flag_z);
    cpu.spend(8);
    cpu.exception(5, cpu.regs.pc - 2);
}
inline void set_quotient(M68000Core& cpu, uint16_t opcode, uint16_t quotient, uint16_t remainder) {
    cpu.regs.d(reg_x(opcode)) = remainder << 16 | quotient;
    cpu.set_ccr(logic_flags(quotient, cpu.ccr()));
    cpu.prefetch();
}
inline void refuse_quotient(M68000Core& cpu) {
    cpu.set_ccr((cpu.ccr() & ~flag_c) | flag_v);
    cpu.prefetch();
}

// The chip subtracts the divisor step by step, and a step takes as long as what it finds.
constexpr unsigned divu_cycles(uint32_t dividend, uint16_t divisor) {
    const uint32_t subtracted = divisor << 16;
    unsigned cycles = 72;
    for (int step = 0; step < 15; ++step) {
        const bool carry = dividend >> 31;
        dividend <<= 1;
        const bool fits = carry || dividend >= subtracted;
        if (fits) dividend -= subtracted;
        cycles += carry ? 0 : fits ? 2 : 4;
    }
    return cycles;
}
inline void divu(M68000Core& cpu, uint16_t opcode) {
    const auto divisor = read_operand<uint16_t>(cpu, opcode);
    const uint32_t dividend = cpu.regs.d(reg_x(opcode));
    if (divisor == 0) return divide_by_zero(cpu);
    const uint32_t quotient = dividend / divisor;
    if (quotient > 0xFFFF) {
        cpu.spend(6);
        refuse_quotient(cpu);
        return;
    }
    cpu.spend(divu_cycles(dividend, divisor));
    set_quotient(cpu, opcode, quotient, dividend % divisor);
}
inline void divs(M68000Core& cpu, uint16_t opcode) {
    const int64_t divisor = static_cast<int16_t>(read_operand<uint16_t>(cpu, opcode));
    const int64_t dividend = static_cast<int32_t>(cpu.regs.d(reg_x(opcode)));
    if (divisor == 0) return divide_by_zero(cpu);
    const int64_t quotient = dividend / divisor;
    if (quotient != static_cast<int16_t>(quotient)) {
        cpu.spend(dividend < 0 ? 14 : 12);
        refuse_quotient(cpu);
        return;
    }
    const unsigned zeros = 15 - std::popcount(static_cast<uint16_t>(std::abs(quotient)) & 0xFFFEu);
    const unsigned signs = divisor < 0 ? 4 : dividend < 0 ? 5 : 3;
    cpu.spend(2 * (55 + zeros + (dividend < 0 ? 1 : 0) + signs));
    set_quotient(cpu, opcode, quotient, dividend % divisor);
}

inline void chk(M68000Core& cpu, uint16_t opcode) {
    const auto bound = static_cast<int16_t>(read_operand<uint16_t>(cpu, opcode));
    const auto value = static_cast<int16_t>(cpu.regs.d(reg_x(opcode)));
    const uint8_t flags = (cpu.ccr() & flag_x) | (value == 0 ? flag_z : 0);
    if (value >= 0 && value <= bound) {
        cpu.set_ccr(flags | (cpu.ccr() & flag_n));
        cpu.spend(6);
        cpu.prefetch();
        return;
    }
    cpu.set_ccr(flags | (value < 0 ? flag_n : 0));
    cpu.spend(value > bound ? 8 : 10);
    cpu.exception(6, cpu.regs.pc - 2);
}

// --- Shifts and rotations

template <class T>
using Shift = Flagged<T> (*)(T value, unsigned count, uint8_t ccr);

template <class T, Shift<T> shift>
void shift_register(M68000Core& cpu, uint16_t opcode) {
    const unsigned count = opcode & 0x20 ? cpu.regs.d(reg_x(opcode)) & 63 : quick(opcode);
    uint32_t& d = cpu.regs.d(reg_y(opcode));
    const Flagged<T> result = shift(static_cast<T>(d), count, cpu.ccr());
    set_low(d, result.value);
    cpu.set_ccr(result.ccr);
    cpu.prefetch();
    cpu.spend((sizeof(T) == 4 ? 4 : 2) + 2 * count);
}
template <Shift<uint16_t> shift>
void shift_memory(M68000Core& cpu, uint16_t opcode) {
    change_operand<uint16_t>(cpu, opcode, [&](uint16_t value) { return shift(value, 1, cpu.ccr()); });
}

// --- Single bits: of 32 in a register, of 8 in memory. Z tells what the bit was.

inline void set_zero(M68000Core& cpu, bool zero) {
    cpu.set_ccr((cpu.ccr() & ~flag_z) | (zero ? flag_z : 0));
}
inline void test_bit(M68000Core& cpu, uint16_t opcode, unsigned number) {
    const bool in_register = mode_of(opcode) == DataRegister;
    const uint32_t value = in_register ? cpu.regs.d(reg_y(opcode)) : read_operand<uint8_t>(cpu, opcode);
    set_zero(cpu, !(value >> (number & (in_register ? 31 : 7)) & 1));
    cpu.prefetch();
    if (!in_memory(opcode)) cpu.spend(2);
}

constexpr uint32_t flip_bit(uint32_t value, uint32_t bit) {
    return value ^ bit;
}
constexpr uint32_t clear_bit(uint32_t value, uint32_t bit) {
    return value & ~bit;
}
constexpr uint32_t set_bit(uint32_t value, uint32_t bit) {
    return value | bit;
}
template <uint32_t (*operation)(uint32_t value, uint32_t bit)>
void change_bit(M68000Core& cpu, uint16_t opcode, unsigned number) {
    if (in_memory(opcode)) {
        const uint32_t address = address_of<uint8_t>(cpu, opcode), bit = 1 << (number & 7);
        const auto value = cpu.read<uint8_t>(address);
        set_zero(cpu, !(value & bit));
        cpu.prefetch();
        cpu.write<uint8_t>(address, operation(value, bit));
        return;
    }
    uint32_t& d = cpu.regs.d(reg_y(opcode));
    const uint32_t bit = 1u << (number & 31);
    set_zero(cpu, !(d & bit));
    d = operation(d, bit);
    cpu.prefetch();
    cpu.spend((operation == clear_bit ? 4 : 2) + (bit > 0xFFFF ? 2 : 0));
}

using BitOperation = void (*)(M68000Core&, uint16_t opcode, unsigned number);
template <BitOperation operation>
void bit_by_register(M68000Core& cpu, uint16_t opcode) {
    operation(cpu, opcode, cpu.regs.d(reg_x(opcode)));
}
template <BitOperation operation>
void bit_by_immediate(M68000Core& cpu, uint16_t opcode) {
    operation(cpu, opcode, immediate<uint8_t>(cpu));
}

}  // namespace ivra::m68000
