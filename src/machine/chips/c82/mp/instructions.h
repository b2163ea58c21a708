// The table of the master processor's instructions. To add an instruction, add a row to the table, and a
// function to arithmetic.h, moves.h, control.h or floats.h. Frequent instructions can also have an inline
// form in translator_forms.cpp.
//
// An instruction has one of three forms. Its operand is a 15-bit number in the short form, a register in the
// register form, and the next word in the long form:
//
//     short      ddddd nnnnn ooooooo iiiiiiiiiiiiiii
//     register   ddddd nnnnn 11 ooooooo 0 ....... sssss
//     long       ddddd nnnnn 11 ooooooo 1 ....... .....
//
// The letters d, n and s stand for registers, o for the opcode, and i for the number.
#pragma once

#include <array>
#include <cstdint>

#include "machine/chips/c82/mp/mp.h"

namespace ivra {

// `operand` has 32 bits. If the operand is a pair of registers, the function reads the pair itself.
using C82MpFunction = void (*)(C82::Mp&, uint32_t word, uint32_t operand);

namespace c82_mp {

using Mp = C82::Mp;

enum class Form : uint8_t { Short, Register, Long };

constexpr Form form_of(uint32_t word) {
    if ((word & 0x00300000) != 0x00300000) return Form::Short;
    return word & 0x1000 ? Form::Long : Form::Register;
}
constexpr uint32_t opcode_of(uint32_t word) {
    return word >> (form_of(word) == Form::Short ? 15 : 13) & 127;
}
constexpr uint32_t field_d(uint32_t word) {
    return word >> 27;
}
constexpr uint32_t field_n(uint32_t word) {
    return word >> 22 & 31;
}

}  // namespace c82_mp

struct C82MpInstruction {
    uint8_t forms;  // a bit for each c82_mp::Form
    uint8_t mask;   // the bits of the opcode that have to match
    uint8_t opcode;
    const char* name;  // "ADD d, s, n": lower-case letters are operands
    C82MpFunction function;
    bool small_is_signed = false;  // true if the number in the short form is signed

    constexpr bool matches(c82_mp::Form form, uint32_t other) const {
        return (forms >> static_cast<unsigned>(form) & 1) && (other & mask) == opcode;
    }
};

// The first row that matches a word. The last row matches every word.
const C82MpInstruction& c82_mp_instruction(uint32_t word);

// The parts of a row that are needed to run an instruction. c82_mp_codes is indexed by form and opcode.
struct C82MpCode {
    C82MpFunction function;
    uint32_t sign;  // sign bit of the short form's number, or 0 if the number is unsigned

    uint32_t small_operand(uint32_t word) const { return ((word & 0x7FFF) ^ sign) - sign; }
};
extern const std::array<std::array<C82MpCode, 128>, 3> c82_mp_codes;

}  // namespace ivra
