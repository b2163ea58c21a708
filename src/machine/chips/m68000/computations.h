// Computations that the 68000 does differently from the 68020. m68k/computations.h contains the shared
// computations.
#pragma once

#include <bit>
#include <cstdint>
#include <cstdlib>

#include "machine/chips/m68000/m68000.h"
#include "machine/chips/m68k/computations.h"
#include "machine/chips/m68k/control.h"

namespace ivra::m68000 {

using namespace m68k;

// --- ADDX, SUBX, ABCD and SBCD with both operands in memory, at -(Ay) and -(Ax)

template <class T>
T read_before(M68000Core& cpu, unsigned reg) {
    uint32_t& a = cpu.regs.a(reg);
    // A long is read low word first, and the register moves only after both reads, so an address
    // error leaves it unchanged. A byte or word moves it before the read.
    if constexpr (sizeof(T) == 4) {
        const uint32_t low = cpu.read<uint16_t>(a - 2), high = cpu.read<uint16_t>(a - 4);
        a -= 4;
        return high << 16 | low;
    } else {
        a -= stride(reg, sizeof(T));
        return cpu.read<T>(a);
    }
}
template <class T, Operation<T> operation>
void memory_to_memory(M68000Core& cpu, uint16_t opcode) {
    cpu.work(2);
    // Ay is decremented and read first. If Ax is the same register, it moves twice: with A0 =
    // 0x1002, the bytes y and x come from 0x1001 and 0x1000.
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

// --- Comparing

// With longs, Ay is incremented before each word is read, but Ax only after the whole long. After an
// address error, Ay has therefore changed, but Ax has not.
template <class T>
void cmpm(M68000Core& cpu, uint16_t opcode) {
    const unsigned y_operand = operand_of(Increment, reg_y(opcode));
    T y;
    if constexpr (sizeof(T) == 4) {
        const uint32_t high = read_operand<uint16_t>(cpu, y_operand);
        y = high << 16 | read_operand<uint16_t>(cpu, y_operand);
    } else {
        y = read_operand<T>(cpu, y_operand);
    }
    compare(cpu, read_operand<T>(cpu, operand_of(Increment, reg_x(opcode))), y);
}

// --- One operand

template <class T>
constexpr Flagged<T> clear(T, uint8_t ccr) {
    return {0, logic_flags<T>(0, ccr)};
}
// CLR reads its operand before it clears it.
template <class T>
void clr(M68000Core& cpu, uint16_t opcode) {
    change<T, clear<T>>(cpu, opcode);
}

// --- Products and quotients

inline void set_product(M68000Core& cpu, uint16_t opcode, uint32_t product, uint16_t steps) {
    cpu.regs.d(reg_x(opcode)) = product;
    cpu.set_ccr(logic_flags(product, cpu.ccr()));
    cpu.prefetch();
    // Each set bit in `steps` takes 2 cycles. For MULU these are the ones in y: y = 5 has two, so
    // this adds 38 cycles.
    cpu.work(34 + 2 * std::popcount(steps));
}
inline void mulu(M68000Core& cpu, uint16_t opcode) {
    const auto y = read_operand<uint16_t>(cpu, opcode);
    set_product(cpu, opcode, (cpu.regs.d(reg_x(opcode)) & 0xFFFF) * y, y);
}
inline void muls(M68000Core& cpu, uint16_t opcode) {
    const auto x = static_cast<uint16_t>(cpu.regs.d(reg_x(opcode)));
    const auto y = read_operand<uint16_t>(cpu, opcode);
    // The xor marks the places where neighbouring bits of y differ, counting a 0 below bit 0. So y
    // = 0xFFFF has one such place and takes 36 cycles, but 0x5555 has 16 and takes 66.
    set_product(cpu, opcode, extend(x) * extend(y), y ^ y << 1);
}

inline void divide_by_zero(M68000Core& cpu) {
    cpu.set_ccr((cpu.ccr() & flag_x) | flag_z);
    cpu.work(8);
    // The extension words have been fetched by now, so pc - 2 is the next instruction, and the
    // handler returns there.
    cpu.exception(vector_zero_divide, cpu.regs.pc - 2);
}
inline void set_quotient(M68000Core& cpu, uint16_t opcode, uint16_t quotient, uint16_t remainder) {
    cpu.regs.d(reg_x(opcode)) = remainder << 16 | quotient;
    cpu.set_ccr(logic_flags(quotient, cpu.ccr()));
    cpu.prefetch();
}
inline void refuse_quotient(M68000Core& cpu) {
    // The register keeps the dividend. Only V and C change.
    cpu.set_ccr((cpu.ccr() & ~flag_c) | flag_v);
    cpu.prefetch();
}

// The chip divides bit by bit. Some steps take longer than others.
constexpr unsigned divu_cycles(uint32_t dividend, uint16_t divisor) {
    const uint32_t subtracted = divisor << 16;
    unsigned cycles = 72;
    for (int step = 0; step < 15; ++step) {
        const bool carry = dividend >> 31;
        dividend <<= 1;
        // A carry means that the shifted dividend has 33 bits, which is more than the shifted
        // divisor can have. The subtraction then wraps around to the right remainder.
        const bool fits = carry || dividend >= subtracted;
        if (fits) dividend -= subtracted;
        // The 15 steps add 0, 2 or 4 cycles each, so the result lies between 72 and 132. A
        // dividend of 0 never fits and takes 132.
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
        cpu.work(6);
        refuse_quotient(cpu);
        return;
    }
    cpu.work(divu_cycles(dividend, divisor));
    set_quotient(cpu, opcode, quotient, dividend % divisor);
}
inline void divs(M68000Core& cpu, uint16_t opcode) {
    // The division needs 64 bits, because -0x80000000 / -1 does not fit in 32.
    const int64_t divisor = static_cast<int16_t>(read_operand<uint16_t>(cpu, opcode));
    const int64_t dividend = static_cast<int32_t>(cpu.regs.d(reg_x(opcode)));
    if (divisor == 0) return divide_by_zero(cpu);
    const int64_t quotient = dividend / divisor;
    if (quotient != static_cast<int16_t>(quotient)) {
        cpu.work(dividend < 0 ? 14 : 12);
        refuse_quotient(cpu);
        return;
    }
    // Counts the zeros in bits 1 to 15 of the quotient's magnitude; bit 0 does not matter. 100 / 7
    // = 14 has three ones there, so `zeros` is 12 and the division takes 2 * (55 + 12 + 0 + 3) =
    // 140 cycles.
    const unsigned zeros = 15 - std::popcount(static_cast<uint16_t>(std::abs(quotient)) & 0xFFFEu);
    const unsigned signs = divisor < 0 ? 4 : dividend < 0 ? 5 : 3;
    cpu.work(2 * (55 + zeros + (dividend < 0 ? 1 : 0) + signs));
    // C++ rounds toward zero, so the remainder has the dividend's sign: -7 / 2 stores 0xFFFF (-1)
    // above 0xFFFD (-3).
    set_quotient(cpu, opcode, quotient, dividend % divisor);
}

inline void chk(M68000Core& cpu, uint16_t opcode) {
    const auto bound = static_cast<int16_t>(read_operand<uint16_t>(cpu, opcode));
    const auto value = static_cast<int16_t>(cpu.regs.d(reg_x(opcode)));
    const uint8_t flags = (cpu.ccr() & flag_x) | (value == 0 ? flag_z : 0);
    if (value >= 0 && value <= bound) {
        cpu.set_ccr(flags | (cpu.ccr() & flag_n));
        cpu.work(6);
        cpu.prefetch();
        return;
    }
    cpu.set_ccr(flags | (value < 0 ? flag_n : 0));
    // The upper bound decides first, even for a negative value: -1 with bound -5 takes 8 cycles
    // here and still sets N.
    cpu.work(value > bound ? 8 : 10);
    cpu.exception(vector_bounds, cpu.regs.pc - 2);
}

// --- Shifts and rotations of registers

template <class T, Shift<T> shift>
void shift_register(M68000Core& cpu, uint16_t opcode) {
    const unsigned count = shift_data_register<T, shift>(cpu, opcode);
    cpu.prefetch();
    cpu.work((sizeof(T) == 4 ? 4 : 2) + 2 * count);
}

}  // namespace ivra::m68000
