// Loads and stores.
#pragma once

#include <bit>
#include <cstdint>
#include <type_traits>

#include "base/bytes.h"
#include "machine/chips/c82/mp/instructions.h"
#include "machine/chips/c82/mp/mp.h"

namespace ivra::c82_mp {

constexpr uint32_t scaled(uint32_t word, uint32_t operand, unsigned size) {
    // In the short form bit 11 belongs to the number, so only the other forms can ask for scaling:
    // 3 with a size of 2 becomes 12.
    return form_of(word) != Form::Short && bit(word, 11) ? operand << size : operand;
}

template <bool modifies>
uint32_t effective_address(Mp& mp, uint32_t word, uint32_t operand, unsigned size) {
    const uint32_t address = mp.regs.r[field_n(word)] + scaled(word, operand, size);
    // Register n gets the sum before the access and without the alignment below, and keeps it even
    // if the access is then refused.
    if (modifies) mp.set(field_n(word), address);
    return address & ~((1u << size) - 1);
}

template <bool modifies>
void address(Mp& mp, uint32_t word, uint32_t operand) {
    effective_address<modifies>(mp, word, operand, 0);
}

template <class T, bool modifies>
void load(Mp& mp, uint32_t word, uint32_t operand) {
    using Unsigned = std::make_unsigned_t<T>;
    constexpr bool is_unsigned = std::is_unsigned_v<T> && sizeof(T) < 4;
    const uint32_t from = effective_address<modifies>(mp, word, operand, std::countr_zero(sizeof(T)));
    const auto value = mp.load<Unsigned>(from, field_d(word), is_unsigned);
    // The refused load has already reported its fault, and nothing is written to d.
    if (!value) return;
    if constexpr (sizeof(T) == 8)
        mp.set_pair(field_d(word), *value);
    else
        mp.set(field_d(word), static_cast<uint32_t>(static_cast<T>(*value)));
}

template <class T, bool modifies>
void store(Mp& mp, uint32_t word, uint32_t operand) {
    // Read before the address is formed: if d and n are the same register, a modifying store has
    // to store the old value.
    const uint64_t value = sizeof(T) == 8 ? mp.pair(field_d(word)) : mp.regs.r[field_d(word)];
    const uint32_t to = effective_address<modifies>(mp, word, operand, std::countr_zero(sizeof(T)));
    mp.store<T>(to, static_cast<T>(value), field_d(word));
}

}  // namespace ivra::c82_mp
