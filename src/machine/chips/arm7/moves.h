// Instructions that move data between registers and memory.
#pragma once

#include <bit>
#include <cstdint>

#include "machine/chips/arm7/arithmetic.h"

namespace ivra::arm7 {

// Writes a loaded value to a register. Returns the extra cycles: 2 for R15, because that is a jump, and 0 for
// all other registers.
inline uint32_t load_register(Arm7Core& arm, uint32_t number, uint32_t value) {
    if (number != 15) [[likely]] {
        arm.regs.r[number] = value;
        return 0;
    }
    arm.regs.jump(value);
    return 2;
}

// --- One register

// The address of a transfer. Updates the base register if the instruction says so.
inline uint32_t transfer_address(Arm7Core& arm, uint32_t word, uint32_t offset) {
    uint32_t& base = arm.regs.r[reg(word, 16)];
    const uint32_t old = base, new_base = bit(word, 23) ? old + offset : old - offset;
    const bool before = bit(word, 24);
    if ((!before || bit(word, 21)) && reg(word, 16) != 15) base = new_base;
    return before ? new_base : old;
}

// A word at an unaligned address is rotated, so that the addressed byte is the lowest.
inline uint32_t load_word(Arm7Core& arm, uint32_t address) {
    return std::rotr(arm.read<uint32_t>(address), static_cast<int>(address % 4 * 8));
}
inline uint32_t load_byte(Arm7Core& arm, uint32_t address) {
    return arm.read<uint8_t>(address);
}
inline uint32_t load_half(Arm7Core& arm, uint32_t address) {
    return std::rotr(uint32_t{arm.read<uint16_t>(address)}, static_cast<int>(address % 2 * 8));
}
inline uint32_t load_signed_byte(Arm7Core& arm, uint32_t address) {
    return static_cast<uint32_t>(static_cast<int8_t>(arm.read<uint8_t>(address)));
}
inline uint32_t load_signed_half(Arm7Core& arm, uint32_t address) {
    const auto half = static_cast<int16_t>(arm.read<uint16_t>(address));
    return static_cast<uint32_t>(address % 2 == 0 ? half : half >> 8);
}

template <auto load_value>
uint32_t load(Arm7Core& arm, uint32_t word, uint32_t offset) {
    const uint32_t address = transfer_address(arm, word, offset);
    return 3 + load_register(arm, reg(word, 12), load_value(arm, address));
}
template <class T>
uint32_t store(Arm7Core& arm, uint32_t word, uint32_t offset) {
    const uint32_t value = late_register(arm.regs, reg(word, 12));
    arm.write<T>(transfer_address(arm, word, offset), static_cast<T>(value));
    return 2;
}

// In LDR, STR, LDRB and STRB, the offset is a number or a shifted register.
template <auto move, Form form>
uint32_t transfer_by(Arm7Core& arm, uint32_t word) {
    if constexpr (form == Form::Immediate)
        return move(arm, word, word & 0xFFF);
    else
        return move(arm, word, second_operand<form>(arm.regs, word, arm.regs.cpsr & flag_c).value);
}
template <auto move>
constexpr Arm7Function transfer(uint32_t word) {
    constexpr std::array<Arm7Function, 4> shifted{transfer_by<move, Form::Lsl>, transfer_by<move, Form::Lsr>,
                                                  transfer_by<move, Form::Asr>, transfer_by<move, Form::Ror>};
    return bit(word, 25) ? shifted[bits(word, 5, 2)] : transfer_by<move, Form::Immediate>;
}

// In LDRH, STRH, LDRSB and LDRSH, the offset is an eight-bit number or a register.
constexpr uint32_t small_number(uint32_t word) {
    return (word >> 4 & 0xF0) | (word & 0xF);
}
template <auto move>
uint32_t transfer_small(Arm7Core& arm, uint32_t word) {
    return move(arm, word, bit(word, 22) ? small_number(word) : arm.regs.r[reg(word, 0)]);
}

template <class T>
uint32_t swap(Arm7Core& arm, uint32_t word) {
    const uint32_t address = arm.regs.r[reg(word, 16)], value = arm.regs.r[reg(word, 0)];
    const uint32_t old = sizeof(T) == 1 ? load_byte(arm, address) : load_word(arm, address);
    arm.write<T>(address, static_cast<T>(value));
    load_register(arm, reg(word, 12), old);
    return 4;
}

// --- Many registers

struct Block {
    uint32_t registers;  // one bit per register
    uint32_t address;    // where the lowest register is loaded or stored
    uint32_t new_base;
    bool updates_base;
};
inline Block block_of(const Arm7Core& arm, uint32_t word) {
    const bool up = bit(word, 23), before = bit(word, 24);
    // An empty list transfers R15. The base register changes as if all sixteen registers had been
    // transferred.
    const uint32_t list = word & 0xFFFF, registers = list == 0 ? 0x8000 : list;
    const uint32_t bytes = list == 0 ? 64 : static_cast<uint32_t>(std::popcount(list)) * 4;
    const uint32_t base = arm.regs.r[reg(word, 16)], new_base = up ? base + bytes : base - bytes;
    return {registers, (up ? base : new_base) + (up == before ? 4 : 0), new_base,
            bit(word, 21) && reg(word, 16) != 15};
}

inline uint32_t store_block(Arm7Core& arm, uint32_t word) {
    const bool of_user = bit(word, 22);
    const Block block = block_of(arm, word);
    uint32_t address = block.address, cycles = 1;
    for (uint32_t rest = block.registers; rest != 0; rest &= rest - 1, address += 4, ++cycles) {
        const auto number = static_cast<uint32_t>(std::countr_zero(rest));
        arm.write<uint32_t>(
            address, of_user && number != 15 ? arm.regs.of_user(number) : late_register(arm.regs, number));
        // The base register changes after the first store. If it is the first register in the list, memory
        // gets its old value. Otherwise, memory gets its new value.
        if (block.updates_base) arm.regs.r[reg(word, 16)] = block.new_base;
    }
    return cycles;
}

inline uint32_t load_block(Arm7Core& arm, uint32_t word) {
    const Block block = block_of(arm, word);
    const bool jumps = bit(block.registers, 15), has_s = bit(word, 22);
    if (block.updates_base && !bit(block.registers, reg(word, 16)))
        arm.regs.r[reg(word, 16)] = block.new_base;
    uint32_t address = block.address, cycles = 2;
    for (uint32_t rest = block.registers & 0x7FFF; rest != 0; rest &= rest - 1, address += 4, ++cycles) {
        const auto number = static_cast<uint32_t>(std::countr_zero(rest));
        (has_s && !jumps ? arm.regs.of_user(number) : arm.regs.r[number]) = arm.read<uint32_t>(address);
    }
    if (!jumps) return cycles;
    const uint32_t target = arm.read<uint32_t>(address);
    if (has_s) arm.return_to_spsr();
    arm.regs.jump(target);
    return cycles + 3;
}

}  // namespace ivra::arm7
