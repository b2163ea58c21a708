// Tables of the control registers of the TMS320C82's processors. A row is one register, or several with
// consecutive numbers.
#pragma once

#include <algorithm>
#include <array>
#include <cstddef>
#include <cstdint>
#include <span>
#include <string>

namespace ivra {

// A row in a table of control registers. `Registers` is the struct in which the processor keeps the
// registers' values.
template <class Registers, size_t several>
struct C82Control {
    using One = uint32_t Registers::*;
    using Several = std::array<uint32_t, several> Registers::*;

    // This row describes the registers with the numbers `first` to `first` + `count` - 1.
    uint16_t first, count = 1;
    const char* name;
    One one = nullptr;  // where a single register is stored, or null
    Several row = nullptr;
    uint32_t writable = ~0u;  // the bits that a program can change

    constexpr C82Control(uint16_t number, const char* text, One value, uint32_t program_changes = ~0u)
        : first(number), name(text), one(value), writable(program_changes) {}
    constexpr C82Control(uint16_t number, const char* text, Several values)
        : first(number), count(several), name(text), row(values) {}
    constexpr C82Control(uint16_t number, const char* text, uint16_t in_a_row = 1)
        : first(number), count(in_a_row), name(text) {}

    std::string name_of(unsigned number) const {
        return count == 1 ? name : name + std::to_string(number - first);
    }
    // Pointer to the value of register `number` in `regs`. Null if the value isn't stored there.
    auto* value_in(auto& regs, unsigned number) const {
        return one ? &(regs.*one) : row ? &(regs.*row)[number - first] : nullptr;
    }
};

// The row that contains a register's number, or null.
template <class Control>
const Control* find_c82_control(std::span<const Control> table, unsigned number) {
    const auto row = std::ranges::find_if(
        table, [=](const Control& control) { return number - control.first < control.count; });
    return row != table.end() ? &*row : nullptr;
}

}  // namespace ivra
