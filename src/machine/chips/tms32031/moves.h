// Loads, stores and the stack.
#pragma once

#include <cstdint>

#include "machine/chips/tms32031/computations.h"
#include "machine/chips/tms32031/conditions.h"

namespace ivra::tms32031 {

// The address arrives already computed, so storing the auxiliary register that formed it writes
// the register's updated value. A floating-point store keeps only the upper 24 bits of the
// mantissa.
template <class T>
void store(Tms32031& dsp, uint32_t word, uint32_t address) {
    dsp.write(address, stored_word<T>(dsp.regs, bits(word, 16, 5)));
}

// --- Loads that leave the flags alone

template <class T>
T copy(uint32_t&, T value) {
    return value;
}

inline bool load_condition(Tms32031& dsp, uint32_t word) {
    return condition_holds(dsp.regs.status(), bits(word, 23, 5));
}
// If the condition is false, LDIcond still reads its operand. LDFcond doesn't, but it still updates the
// auxiliary register of an indirect address.
inline void ldi_if(Tms32031& dsp, uint32_t word, uint32_t value) {
    if (load_condition(dsp, word)) compute_with<copy<uint32_t>>(dsp, word, value);
}
template <Source source>
[[gnu::flatten]] void ldf_if(Tms32031& dsp, uint32_t word) {
    if (load_condition(dsp, word))
        compute_with<copy<TmsFloat>>(dsp, word, source_operand<TmsFloat, source>(dsp, word));
    else if constexpr (source == Source::Indirect)
        source_address<source>(dsp, word);
}
// The condition's code lies within the upper 11 bits, so it can be checked while the function
// table is built. with_source reads the operand before ldi_if tests the flags.
constexpr Tms32031Function ldicond(uint32_t word) {
    return condition_exists(bits(word, 23, 5)) ? with_source<uint32_t, ldi_if>(word) : nothing;
}
constexpr Tms32031Function ldfcond(uint32_t word) {
    // Bits 21 and 22 index this array. For floats, Signed simply means an immediate value.
    constexpr Tms32031Function forms[] = {ldf_if<Source::Register>, ldf_if<Source::Direct>,
                                          ldf_if<Source::Indirect>, ldf_if<Source::Signed>};
    return condition_exists(bits(word, 23, 5)) ? forms[bits(word, 21, 2)] : nothing;
}

template <class T>
void load_two(Tms32031& dsp, uint32_t word) {
    const Addresses addresses = two_indirect(dsp.regs, bits(word, 8, 8), bits(word, 0, 8));
    compute<copy<T>>(dsp, bits(word, 19, 3), from_memory<T>(dsp, addresses.first));
    // Loaded last, so this value stays if both destinations are the same register.
    compute<copy<T>>(dsp, bits(word, 22, 3), from_memory<T>(dsp, addresses.second));
}
template <class T>
void store_two(Tms32031& dsp, uint32_t word) {
    const Addresses addresses = two_indirect(dsp.regs, bits(word, 8, 8), bits(word, 0, 8));
    dsp.write(addresses.first, stored_word<T>(dsp.regs, bits(word, 16, 3)));
    // Written last, so if both addresses are equal, the register at bit 22 determines the final
    // word.
    dsp.write(addresses.second, stored_word<T>(dsp.regs, bits(word, 22, 3)));
}

// --- The stack

template <class T>
void push(Tms32031& dsp, uint32_t word) {
    dsp.push(stored_word<T>(dsp.regs, bits(word, 16, 5)));
}
// The operation decides both how the word is interpreted and which flags change: ldi takes an
// integer, ldf a float.
template <auto operation>
void pop(Tms32031& dsp, uint32_t word) {
    compute_with<operation>(dsp, word, from_word<OperandOf<operation>>(dsp.pop()));
}

}  // namespace ivra::tms32031
