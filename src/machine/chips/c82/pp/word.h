// A parallel processor's instruction word, split into its fields. The decoder, the disassembler and the
// assembler all use visit_word(), which knows where each field is.
//
// The upper half is an operation of the data unit. The lower half contains other actions, which happen at the
// same time. Each of the two address units can transfer data between a register and memory. There can also be
// a move between registers.
#pragma once

#include <array>
#include <cstdint>
#include <span>

#include "machine/chips/c82/pp/registers.h"

namespace ivra {

struct C82PpWord {
    enum class Unit : uint8_t { Illegal, Multiply, Alu };
    enum class Source2 : uint8_t { Small, Register, Long };

    struct Transfer {
        uint8_t mode = 0;  // how the address is calculated: see the functions below
        bool load = false;
        // If `load` is true: extends the loaded value's sign. If `load` is false: writes the address to the
        // register, and doesn't access memory.
        bool sign_or_address = false;
        uint8_t size = 0;  // 0: byte, 1: halfword, 2 and 3: word
        bool scaled = false;
        uint8_t data, base;   // codes of registers
        uint8_t place = 0;    // the address is relative to dba if this is 2, to pba if 3, otherwise to `base`
        uint16_t offset = 0;  // the offset if has_number(), otherwise the number of an index register

        bool is_there() const { return mode >= 4; }
        bool subtracts() const { return mode & 1; }
        bool has_number() const { return mode & 2; }
        bool updates_base() const { return mode < 8 || mode >= 12; }
        // True if the offset is part of this transfer's address. False if the offset only changes the base
        // register after the transfer.
        bool offset_counts() const { return mode >= 8; }
        bool operator==(const Transfer&) const = default;
    };
    // A move between registers.
    struct Move {
        uint8_t to = 0, from = 0;
        uint8_t item = 0, size = 0;  // which part of a d register moves
        bool sign = false, repeat = false;
        bool operator==(const Move&) const = default;
    };

    // --- The data unit
    Unit unit = Unit::Illegal;
    uint8_t operation = 0;  // chooses the ALU's inputs
    bool sums = false;      // the ALU calculates a sum, not a Boolean function
    uint8_t function = 0;
    uint8_t destination = c82_pp::d0, source1 = c82_pp::d0;
    Source2 source2_is = Source2::Small;
    uint32_t source2 = 0;  // 0 to 7 for d0 to d7, or an immediate value
    uint8_t product = 0, factor1 = 0, factor2 = 0;

    // --- The rest of the word
    uint8_t layout = 0;  // row of c82_pp_layouts
    // The transfers of the two address units. The base register is one of a0-a7 in `upper`, and one of a8-a15
    // in `lower`.
    Transfer upper{.data = c82_pp::d0, .base = 0}, lower{.data = 0, .base = 8};
    Move move;
    uint8_t condition = 0;
    bool condition_for_source = false, condition_for_result = false, condition_for_transfer = false;
    uint8_t kept_flags = 0;  // which of SR's N, C, V and Z stay unchanged

    // For a sum, `function` consists of two interleaved numbers. sum() chooses the terms to add. variant()
    // chooses special features, such as adding in lanes.
    unsigned sum() const { return every_other_bit(function); }
    unsigned variant() const { return every_other_bit(function >> 1); }

    bool operator==(const C82PpWord&) const = default;

    bool has_long_number() const { return unit == Unit::Alu && source2_is == Source2::Long; }
    // True if the data unit does nothing. The word then only has transfers or a move.
    bool is_idle() const {
        return unit == Unit::Alu && sums && operation == 0 && sum() == 0 && source2_is == Source2::Small;
    }

private:
    static constexpr unsigned every_other_bit(unsigned value) {
        return (value & 1) | (value >> 1 & 2) | (value >> 2 & 4) | (value >> 3 & 8);
    }
};

// The `function` of instructions that only copy source 2, such as "set d1, 0x1234" and "jump 0x40000100".
// Their `operation` is 1.
constexpr uint8_t c82_pp_gives_number = 0xF0;

// What a word can contain besides the data unit's operation.
struct C82PpLayout {
    uint64_t mask, bits;  // a word's layout is the first one with (word & mask) == bits
    enum Offset : uint8_t { None, Short, Long } upper, lower;
    enum Rest : uint8_t { Nothing, Move, PartMove, Banks } rest;
    bool conditional;
};
extern const std::span<const C82PpLayout> c82_pp_layouts;

// These functions call `v` for each field of the word. If a field is split, they call `v` for each part:
//
//     v(t.mode, 35, 4)     bits 35 to 38 of the word contain t.mode
//     v(t.data, 18, 4, 3)  bits 18 to 21 of the word contain bits 3 to 6 of t.data
namespace c82_pp {

template <class Visitor>
void visit_upper(Visitor& v, C82PpWord::Transfer& t, const C82PpLayout& layout) {
    const bool both = layout.lower != C82PpLayout::None;
    const bool is_long = layout.upper == C82PpLayout::Long;
    v(t.mode, 35, 4);
    v(t.data, 32, 3);
    if (is_long) v(t.data, 18, 4, 3);
    v(t.load, both ? 21 : 17, 1);
    v(t.sign_or_address, 31, 1);
    v(t.size, 29, 2);
    v(t.scaled, 28, 1);
    v(t.base, 25, 3);
    if (!both && layout.rest != C82PpLayout::PartMove) v(t.place, 22, 2);
    v(t.offset, 0, is_long ? 15 : 3);
}

template <class Visitor>
void visit_lower(Visitor& v, C82PpWord::Transfer& t, const C82PpLayout& layout) {
    const bool both = layout.upper != C82PpLayout::None;
    v(t.mode, 13, 4);
    v(t.data, 10, 3);
    v(t.data, 18, both ? 3 : 4, 3);
    v(t.load, 17, 1);
    v(t.sign_or_address, 9, 1);
    v(t.size, 7, 2);
    v(t.scaled, 6, 1);
    v(t.base, 3, 3);
    if (!both) v(t.place, 0, 2);
    v(t.offset, 22, layout.lower == C82PpLayout::Long ? 15 : 3);
}

template <class Visitor>
void visit_beside(Visitor& v, C82PpWord& w) {
    const C82PpLayout& layout = c82_pp_layouts[w.layout];
    if (layout.upper != C82PpLayout::None) visit_upper(v, w.upper, layout);
    if (layout.lower != C82PpLayout::None) visit_lower(v, w.lower, layout);
    switch (layout.rest) {
        case C82PpLayout::Nothing: break;
        case C82PpLayout::Move:
            v(w.move.to, 3, 3);
            v(w.move.to, 18, 4, 3);
            v(w.move.from, 10, 3);
            v(w.move.from, 6, 4, 3);
            break;
        case C82PpLayout::PartMove:
            w.move.from |= d0;
            v(w.move.from, 10, 3);
            v(w.move.to, 3, 3);
            v(w.move.to, 18, 4, 3);
            v(w.move.item, 22, 2);
            v(w.move.sign, 9, 1);
            v(w.move.size, 7, 2);
            v(w.move.repeat, 6, 1);
            break;
        case C82PpLayout::Banks:
            v(w.destination, 18, 4, 3);
            v(w.source1, 6, 4, 3);
            break;
    }
    if (!layout.conditional) return;
    v(w.condition, 32, 4);
    v(w.condition_for_source, 31, 1);
    v(w.condition_for_result, 30, 1);
    if (layout.rest != C82PpLayout::Banks) v(w.condition_for_transfer, 29, 1);
    v(w.kept_flags, 25, 4);
}

template <class Visitor>
void visit_word(Visitor& v, C82PpWord& w) {
    v(w.destination, 48, 3);
    v(w.source1, 45, 3);
    if (w.unit == C82PpWord::Unit::Multiply) {
        v(w.operation, 57, 4);
        v(w.factor1, 54, 3);
        v(w.product, 51, 3);
        v(w.factor2, 42, 3);
        v(w.source2, 39, 3);
        return visit_beside(v, w);
    }
    v(w.operation, 60, 3);
    v(w.sums, 59, 1);
    v(w.function, 51, 8);
    switch (w.source2_is) {
        case C82PpWord::Source2::Small: v(w.source2, 39, 5); break;
        case C82PpWord::Source2::Register: v(w.source2, 39, 3); break;
        case C82PpWord::Source2::Long:
            v(w.source2, 0, 32);
            v(w.destination, 39, 4, 3);
            v(w.source1, 36, 3, 3);
            v(w.condition, 32, 4);  // here, the result always depends on the condition
            return;
    }
    visit_beside(v, w);
}

}  // namespace c82_pp

C82PpWord c82_pp_take_apart(uint64_t word);
uint64_t c82_pp_put_together(C82PpWord parts);

}  // namespace ivra
