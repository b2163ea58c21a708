// Moves between registers and memory, alone or together with a computation.
#pragma once

#include <cstdint>

#include "base/bytes.h"
#include "machine/chips/adsp2115/control.h"

namespace ivra::adsp2115 {

// --- Memory

constexpr uint16_t reversed(unsigned address) {
    unsigned result = 0;
    for (unsigned number = 0; number < 14; ++number) result |= (address >> number & 1) << (13 - number);
    return static_cast<uint16_t>(result);
}

// Both address generators can address data memory, but only the second one can address program memory.
enum class Memory : uint8_t { Data1, Data2, Program };

// Bits 2 and 3 of an instruction select the I register that holds the address. Bits 0 and 1 select the M
// register that is added to the I register afterwards.
template <Memory memory>
uint16_t next_address(Adsp2115Registers& regs, uint32_t word) {
    constexpr unsigned first = memory == Memory::Data1 ? 0 : 4;
    const uint16_t address = regs.next_address(first + bits(word, 2, 2), first + bits(word, 0, 2));
    const bool reverse = memory == Memory::Data1 && regs.status.mstat & mode_reverse_bits;
    return reverse ? reversed(address) : address;
}

template <Memory memory>
uint16_t load(Adsp2115& dsp, uint32_t word) {
    const uint16_t address = next_address<memory>(dsp.regs, word);
    if constexpr (memory != Memory::Program) return dsp.read_data(address);
    const uint32_t value = dsp.read_program(address);
    dsp.regs.px = static_cast<uint8_t>(value);
    return static_cast<uint16_t>(value >> 8);
}
template <Memory memory>
void store(Adsp2115& dsp, uint32_t word, uint16_t value) {
    const uint16_t address = next_address<memory>(dsp.regs, word);
    if constexpr (memory == Memory::Program)
        dsp.write_program(address, uint32_t{value} << 8 | dsp.regs.px);
    else
        dsp.write_data(address, value);
}

// --- Operations that are combined with a condition, a move, loads or a store

using Operation = void (*)(Adsp2115&, uint32_t word);

constexpr unsigned moved_register(uint32_t word) {
    return bits(word, 4, 4);
}

template <Operation operation>
[[gnu::flatten]] void conditional(Adsp2115& dsp, uint32_t word) {
    if (condition(dsp, word)) operation(dsp, word);
}
template <Operation operation>
[[gnu::flatten]] void with_move(Adsp2115& dsp, uint32_t word) {
    const uint16_t value = dsp.regs.bank.r[word & 15];
    operation(dsp, word);
    dsp.regs.bank.set(moved_register(word), value);
}
template <Operation operation, Memory memory>
[[gnu::flatten]] void with_load(Adsp2115& dsp, uint32_t word) {
    operation(dsp, word);
    dsp.regs.bank.set(moved_register(word), load<memory>(dsp, word));
}
template <Operation operation, Memory memory>
[[gnu::flatten]] void with_store(Adsp2115& dsp, uint32_t word) {
    store<memory>(dsp, word, dsp.regs.bank.r[moved_register(word)]);
    operation(dsp, word);
}

// Bit 18 normally selects the feedback register. In an instruction with two loads, it is part of a loaded
// register's number, so the operation must not see it.
constexpr uint32_t operation_beside_two_loads(uint32_t word) {
    return word & ~(1u << 18);
}
template <Operation operation>
[[gnu::flatten]] void with_two_loads(Adsp2115& dsp, uint32_t word) {
    operation(dsp, operation_beside_two_loads(word));
    dsp.regs.bank.r[reg_ax0 + bits(word, 18, 2)] = load<Memory::Data1>(dsp, word);
    dsp.regs.bank.r[reg_ay0 + bits(word, 20, 2)] = load<Memory::Program>(dsp, word >> 4);
}

// --- Moves without another operation

inline void move(Adsp2115& dsp, uint32_t word) {
    const uint16_t value = dsp.read_register(bits(word, 8, 2), word & 15);
    dsp.write_register(bits(word, 10, 2), bits(word, 4, 4), value);
}
inline void modify(Adsp2115& dsp, uint32_t word) {
    dsp.regs.next_address(bits(word, 2, 3), 4 * bits(word, 4, 1) + bits(word, 0, 2));
}

constexpr unsigned group(uint32_t word) {
    return bits(word, 18, 2);
}
inline void load_immediate(Adsp2115& dsp, uint32_t word) {
    const int32_t value = sign_extend(bits(word, 4, 14), 14);
    dsp.write_register(group(word), word & 15, static_cast<uint16_t>(value));
}
inline void load_wide_immediate(Adsp2115& dsp, uint32_t word) {
    dsp.regs.bank.set(word & 15, static_cast<uint16_t>(bits(word, 4, 16)));
}
template <Memory memory>
void store_immediate(Adsp2115& dsp, uint32_t word) {
    store<memory>(dsp, word, static_cast<uint16_t>(bits(word, 4, 16)));
}
inline void load_direct(Adsp2115& dsp, uint32_t word) {
    dsp.write_register(group(word), word & 15, dsp.read_data(target(word)));
}
inline void store_direct(Adsp2115& dsp, uint32_t word) {
    dsp.write_data(target(word), dsp.read_register(group(word), word & 15));
}

}  // namespace ivra::adsp2115
