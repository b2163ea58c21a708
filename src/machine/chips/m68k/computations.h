// Computations that are the same on the 68000 and the 68020. operands.h says what `cpu` is.
#pragma once

#include <bit>
#include <cstdint>

#include "machine/chips/m68k/operands.h"

namespace ivra::m68k {

// --- Two operands: x is the destination, y the source

template <class T>
using Operation = Flagged<T> (*)(T x, T y, uint8_t ccr);

// The source is copied into y before the destination changes, so both may be the same register.
// The calls to prefetch() and work() only matter on a 68000.
template <class T, Operation<T> operation>
void operand_to_register(auto& cpu, uint16_t opcode) {
    const T y = read_operand<T>(cpu, opcode);
    uint32_t& x = cpu.regs.d(reg_x(opcode));
    const Flagged<T> result = operation(static_cast<T>(x), y, cpu.ccr());
    cpu.set_ccr(result.ccr);
    cpu.prefetch();
    set_low(x, result.value);
    if (sizeof(T) == 4) cpu.work(in_memory(opcode) ? 2 : 4);
}

template <class T, Operation<T> operation>
void change_by(auto& cpu, uint16_t opcode, T y) {
    // The lambda reads the condition codes when it is called, which is before change_operand()
    // stores the new ones. Operations that use X therefore see its old value.
    change_operand<T>(cpu, opcode, [&](T x) { return operation(x, y, cpu.ccr()); });
    if (sizeof(T) == 4 && !in_memory(opcode)) cpu.work(4);
}
template <class T, Operation<T> operation>
void register_to_operand(auto& cpu, uint16_t opcode) {
    change_by<T, operation>(cpu, opcode, static_cast<T>(cpu.regs.d(reg_x(opcode))));
}
template <class T, Operation<T> operation>
void immediate_to_operand(auto& cpu, uint16_t opcode) {
    // The immediate value is fetched before change_by() runs, because it precedes the operand's
    // own extension words in the program.
    change_by<T, operation>(cpu, opcode, immediate<T>(cpu));
}
template <class T, Operation<T> operation>
void quick_to_operand(auto& cpu, uint16_t opcode) {
    change_by<T, operation>(cpu, opcode, static_cast<T>(quick(opcode)));
}
template <Operation<uint8_t> operation>
void decimal_registers(auto& cpu, uint16_t opcode) {
    // The operand field of these opcodes names data register y, so the general function fits. It
    // adds no time for a byte, which leaves the 2 cycles to this function.
    operand_to_register<uint8_t, operation>(cpu, opcode);
    cpu.work(2);
}

// These change all 32 bits of an address register, and leave the condition codes alone.
template <int sign>
void quick_to_address(auto& cpu, uint16_t opcode) {
    cpu.prefetch();
    cpu.regs.a(reg_y(opcode)) += sign * quick(opcode);
    cpu.work(4);
}
template <class T, int sign>
void operand_to_address(auto& cpu, uint16_t opcode) {
    // A word is extended to 32 bits first, so adding 0xFFFF to an address register subtracts 1. If
    // the source is (An)+ with the same register, the sum starts from the register's new value.
    const uint32_t y = extend(read_operand<T>(cpu, opcode));
    cpu.prefetch();
    // Unsigned arithmetic wraps around: with sign -1 and y 4, this adds 0xFFFFFFFC, which
    // subtracts 4.
    cpu.regs.a(reg_x(opcode)) += sign * y;
    cpu.work(sizeof(T) == 4 && in_memory(opcode) ? 2 : 4);
}

// --- Comparing

template <class T>
void compare(auto& cpu, T x, T y) {
    cpu.set_ccr(compare_flags<T>(x, y, cpu.ccr()));
    cpu.prefetch();
}
template <class T>
void cmp(auto& cpu, uint16_t opcode) {
    const T y = read_operand<T>(cpu, opcode);
    compare(cpu, static_cast<T>(cpu.regs.d(reg_x(opcode))), y);
    if (sizeof(T) == 4) cpu.work(2);
}
template <class T>
void cmpa(auto& cpu, uint16_t opcode) {
    const uint32_t y = extend(read_operand<T>(cpu, opcode));
    // The whole address register is compared, even if the source is a word.
    compare(cpu, cpu.regs.a(reg_x(opcode)), y);
    cpu.work(2);
}
template <class T>
void cmpi(auto& cpu, uint16_t opcode) {
    // The immediate value has to be fetched first. In the other order, the operand would take the
    // immediate's words for its own extension words.
    const T y = immediate<T>(cpu);
    compare(cpu, read_operand<T>(cpu, opcode), y);
    if (sizeof(T) == 4 && !in_memory(opcode)) cpu.work(2);
}
template <class T>
void tst(auto& cpu, uint16_t opcode) {
    cpu.set_ccr(logic_flags(read_operand<T>(cpu, opcode), cpu.ccr()));
    cpu.prefetch();
}

// --- One operand

template <class T, Flagged<T> (*operation)(T x, uint8_t ccr)>
void change(auto& cpu, uint16_t opcode) {
    change_operand<T>(cpu, opcode, [&](T x) { return operation(x, cpu.ccr()); });
    if (sizeof(T) == 4 && !in_memory(opcode)) cpu.work(2);
}
void nbcd(auto& cpu, uint16_t opcode) {
    // Computes 0 - x - X in decimal. With X clear, 0x25 becomes 0x75, and C and X are set to show
    // the borrow.
    change_operand<uint8_t>(cpu, opcode, [&](uint8_t x) { return subtract_decimal(0, x, cpu.ccr()); });
    if (!in_memory(opcode)) cpu.work(2);
}
template <class From, class To>
void ext(auto& cpu, uint16_t opcode) {
    uint32_t& d = cpu.regs.d(reg_y(opcode));
    const To value = extend(static_cast<From>(d));
    // Only the part that To covers is replaced. Extending the byte in 0x12345680 to a word gives
    // 0x1234FF80.
    set_low(d, value);
    cpu.set_ccr(logic_flags(value, cpu.ccr()));
    cpu.prefetch();
}
void swap(auto& cpu, uint16_t opcode) {
    uint32_t& d = cpu.regs.d(reg_y(opcode));
    d = std::rotl(d, 16);
    // The flags describe all 32 bits after the exchange, so N is the former bit 15.
    cpu.set_ccr(logic_flags(d, cpu.ccr()));
    cpu.prefetch();
}
// TAS doesn't release the bus between its read and its write. A 68000 therefore has to finish the write
// before it fetches the next word.
void tas(auto& cpu, uint16_t opcode) {
    if (!in_memory(opcode)) {
        uint32_t& d = cpu.regs.d(reg_y(opcode));
        // The flags describe the value before bit 7 is set. Otherwise, N would always be set and Z
        // always clear.
        cpu.set_ccr(logic_flags(static_cast<uint8_t>(d), cpu.ccr()));
        d |= 0x80;
    } else {
        const uint32_t address = cpu.address_of(opcode, 1);
        const auto value = cpu.template read<uint8_t>(address);
        cpu.set_ccr(logic_flags(value, cpu.ccr()));
        cpu.work(2);
        cpu.write(address, static_cast<uint8_t>(value | 0x80));
    }
    cpu.prefetch();
}

// --- Shifts and rotations. Shifting a register takes a different time on each processor.

template <class T>
using Shift = Flagged<T> (*)(T value, unsigned count, uint8_t ccr);

// Returns the shift count.
template <class T, Shift<T> shift>
unsigned shift_data_register(auto& cpu, uint16_t opcode) {
    // Bit 5 selects a count from a register, modulo 64: 65 shifts by 1, and 64 by 0. The count is
    // copied before `d` changes, because both may be the same register.
    const unsigned count = opcode & 0x20 ? cpu.regs.d(reg_x(opcode)) & 63 : quick(opcode);
    uint32_t& d = cpu.regs.d(reg_y(opcode));
    const Flagged<T> result = shift(static_cast<T>(d), count, cpu.ccr());
    set_low(d, result.value);
    cpu.set_ccr(result.ccr);
    return count;
}
template <Shift<uint16_t> shift>
void shift_memory(auto& cpu, uint16_t opcode) {
    change_operand<uint16_t>(cpu, opcode, [&](uint16_t value) { return shift(value, 1, cpu.ccr()); });
}

// --- Single bits. A register has 32 bits, and an operand in memory has 8. Greater bit numbers wrap around,
// so 9 means bit 1 in memory. Z is set if the bit was 0.

unsigned bit_number(auto& cpu, uint16_t opcode) {
    // Call this once, and before the operand is accessed: an immediate bit number is fetched from
    // the program ahead of the operand's extension words.
    return opcode & 0x0100 ? cpu.regs.d(reg_x(opcode)) : immediate<uint8_t>(cpu);
}
template <class T>
constexpr T numbered_bit(unsigned number) {
    return static_cast<T>(1u << number % width<T>);
}
template <class T>
constexpr uint8_t bit_flags(T value, T bit, uint8_t ccr) {
    // Only Z changes. `value` has to be the operand before its bit is modified.
    return (ccr & ~flag_z) | (value & bit ? 0 : flag_z);
}

void btst(auto& cpu, uint16_t opcode) {
    const unsigned number = bit_number(cpu, opcode);
    // The argument's type selects the width: number 35 tests bit 3 of a register, which is passed
    // as a long, and also bit 3 of a byte.
    const auto test = [&]<class T>(T value) {
        cpu.set_ccr(bit_flags(value, numbered_bit<T>(number), cpu.ccr()));
    };
    if (mode_of(opcode) == DataRegister)
        test(cpu.regs.d(reg_y(opcode)));
    else
        test(read_operand<uint8_t>(cpu, opcode));
    cpu.prefetch();
    if (!in_memory(opcode)) cpu.work(2);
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
// `operation` works on 32 bits for both sizes. A byte is widened for it, and the cast drops the
// upper bits again.
template <uint32_t (*operation)(uint32_t value, uint32_t bit)>
void change_bit(auto& cpu, uint16_t opcode) {
    const unsigned number = bit_number(cpu, opcode);
    const auto change = [&]<class T>(T value) {
        const T bit = numbered_bit<T>(number);
        return Flagged<T>{static_cast<T>(operation(value, bit)), bit_flags(value, bit, cpu.ccr())};
    };
    if (in_memory(opcode)) return change_operand<uint8_t>(cpu, opcode, change);
    change_operand<uint32_t>(cpu, opcode, change);
    // On a 68000, clearing takes 2 cycles more than the other operations, and so do bits 16 to 31.
    // Clearing bit 20 thus adds 6 cycles.
    cpu.work((operation == clear_bit ? 4 : 2) + (number % 32 < 16 ? 0 : 2));
}

}  // namespace ivra::m68k
