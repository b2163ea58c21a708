// Reads the operands of instructions and writes their results.
#pragma once

#include <bit>
#include <cstdint>
#include <type_traits>

#include "base/bytes.h"
#include "machine/chips/tms32031/instructions.h"
#include "machine/chips/tms32031/tms32031.h"

namespace ivra::tms32031 {

// --- Indirect addresses. An instruction has 8 bits for each of them: bits 0 to 2 select an auxiliary
// register, and bits 3 to 7 the mode.

constexpr uint32_t reversed(uint32_t value) {
    value = (value & 0x55555555) << 1 | (value >> 1 & 0x55555555);
    value = (value & 0x33333333) << 2 | (value >> 2 & 0x33333333);
    value = (value & 0x0F0F0F0F) << 4 | (value >> 4 & 0x0F0F0F0F);
    return swap_bytes(value);
}

// Steps through a circular buffer of `size` words. The buffer begins at a multiple of the next power of two
// above `size`. For example, a buffer of 4 to 7 words begins at a multiple of 8, and a buffer of 8 words
// begins at a multiple of 16.
inline uint32_t circular(uint32_t address, uint32_t size, bool backward, uint32_t step) {
    const auto mask = static_cast<uint32_t>((uint64_t{1} << std::bit_width(size)) - 1);
    uint32_t place = address & mask;
    if (backward) {
        place -= step;
        if (bit(place, 31)) place += size;
    } else {
        place += step;
        if (place >= size) place -= size;
    }
    return (address & ~mask) | (place & mask);
}

constexpr bool changes_register(uint32_t mode) {
    return mode < 24 ? mode % 8 >= 2 : mode == 25;
}

struct Indirect {
    uint32_t address;
    uint32_t changed;  // the auxiliary register's value after the access
};
inline Indirect rare_indirect(const Tms32031Registers& regs, uint32_t ar, uint32_t mode, uint32_t step) {
    if (mode < 24) return {ar, circular(ar, regs.r[reg_bk], mode & 1, step)};
    if (mode == 25) return {ar, reversed(reversed(ar) + reversed(regs.r[reg_ir0]))};
    return {0, ar};
}
inline Indirect look_up(const Tms32031Registers& regs, uint32_t field, uint32_t displacement) {
    const uint32_t ar = regs.r[reg_ar0 + bits(field, 0, 3)], mode = bits(field, 3, 5);
    if (mode == 24) return {ar, ar};
    const uint32_t step = mode < 8 ? displacement : regs.r[mode < 16 ? reg_ir0 : reg_ir1];
    if (mode > 24 || (mode & 6) == 6) [[unlikely]]
        return rare_indirect(regs, ar, mode, step);
    const uint32_t moved = mode & 1 ? ar - step : ar + step;
    return {mode & 4 ? ar : moved, mode & 6 ? moved : ar};
}

inline uint32_t indirect(Tms32031Registers& regs, uint32_t field, uint32_t displacement) {
    const Indirect found = look_up(regs, field, displacement);
    regs.r[reg_ar0 + bits(field, 0, 3)] = found.changed;
    return found.address;
}

// The two indirect addresses of one instruction. Both are computed from the old values of the registers. If
// both change the same register, the first address wins.
struct Addresses {
    uint32_t first, second;
};
inline Addresses two_indirect(Tms32031Registers& regs, uint32_t first_field, uint32_t second_field) {
    const Indirect first = look_up(regs, first_field, 1);
    const Indirect second = look_up(regs, second_field, 1);
    regs.r[reg_ar0 + bits(second_field, 0, 3)] = second.changed;
    if (changes_register(bits(first_field, 3, 5))) regs.r[reg_ar0 + bits(first_field, 0, 3)] = first.changed;
    return {first.address, second.address};
}

// --- Operands. T is uint32_t for integers and TmsFloat for floating-point numbers.

template <class T>
T from_register(const Tms32031Registers& regs, uint32_t number) {
    if constexpr (std::is_same_v<T, TmsFloat>)
        return regs.real(number & 7);
    else
        return regs.r[number & 31];
}
template <class T>
T from_word(uint32_t word) {
    if constexpr (std::is_same_v<T, TmsFloat>)
        return TmsFloat::from_word(word);
    else
        return word;
}
template <class T>
T from_memory(Tms32031& dsp, uint32_t address) {
    return from_word<T>(dsp.read(address));
}
// Converts a register's value to a word for memory.
template <class T>
uint32_t stored_word(const Tms32031Registers& regs, uint32_t number) {
    if constexpr (std::is_same_v<T, TmsFloat>)
        return regs.real(number & 7).word();
    else
        return regs.r[number & 31];
}

// The kinds of operand that the lower half of an instruction can describe.
enum class Source : uint8_t { Register, Direct, Indirect, Signed, Unsigned };

template <Source source>
uint32_t source_address(Tms32031& dsp, uint32_t word) {
    if constexpr (source == Source::Direct)
        return dsp.regs.r[reg_dp] << 16 | (word & 0xFFFF);
    else
        return indirect(dsp.regs, bits(word, 8, 8), bits(word, 0, 8));
}
template <class T, Source source>
T source_operand(Tms32031& dsp, uint32_t word) {
    if constexpr (source == Source::Register)
        return from_register<T>(dsp.regs, word);
    else if constexpr (source == Source::Direct || source == Source::Indirect)
        return from_memory<T>(dsp, source_address<source>(dsp, word));
    else if constexpr (std::is_same_v<T, TmsFloat>)
        return TmsFloat::from_immediate(word);
    else
        return source == Source::Signed ? static_cast<uint32_t>(sign_extend(word, 16)) : word & 0xFFFF;
}

// --- One function for each kind of source

inline void nothing(Tms32031&, uint32_t) {}

// [[gnu::flatten]] inlines everything that a function calls. This makes the instructions a quarter faster.
template <class T, void (*action)(Tms32031&, uint32_t word, T operand), Source source>
[[gnu::flatten]] void act_on_operand(Tms32031& dsp, uint32_t word) {
    action(dsp, word, source_operand<T, source>(dsp, word));
}
template <class T, void (*action)(Tms32031&, uint32_t word, T operand), Source immediate = Source::Signed>
constexpr Tms32031Function with_source(uint32_t word) {
    constexpr Tms32031Function forms[] = {
        act_on_operand<T, action, Source::Register>, act_on_operand<T, action, Source::Direct>,
        act_on_operand<T, action, Source::Indirect>, act_on_operand<T, action, immediate>};
    return forms[bits(word, 21, 2)];
}

template <void (*action)(Tms32031&, uint32_t word, uint32_t address), Source source>
[[gnu::flatten]] void act_on_address(Tms32031& dsp, uint32_t word) {
    action(dsp, word, source_address<source>(dsp, word));
}
// An instruction whose source is not in memory does nothing.
template <void (*action)(Tms32031&, uint32_t word, uint32_t address)>
constexpr Tms32031Function with_address(uint32_t word) {
    constexpr Tms32031Function forms[] = {nothing, act_on_address<action, Source::Direct>,
                                          act_on_address<action, Source::Indirect>, nothing};
    return forms[bits(word, 21, 2)];
}

// --- Results. Only results in R0 to R7 set flags.

inline void put_register(Tms32031& dsp, uint32_t number, uint32_t value) {
    dsp.regs.r[number] = value;
    if (number >= reg_st && number <= reg_if) dsp.take_interrupt();
}
inline void put_result(Tms32031& dsp, uint32_t number, uint32_t value, uint32_t status) {
    if (number >= 8) {
        put_register(dsp, number, value);
        return;
    }
    dsp.regs.r[number] = value;
    dsp.regs.status() = status;
}
inline void put_result(Tms32031& dsp, uint32_t number, TmsFloat value, uint32_t status) {
    dsp.regs.set_real(number & 7, value);
    dsp.regs.status() = status;
}

}  // namespace ivra::tms32031
