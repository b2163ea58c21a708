/*
 * Turns an instruction word into assembler text. The instruction table supplies a name, and
 * instruction_text() calls back with letters that operand_text() replaces by operands cut from the
 * word's bit fields. The operand roles and branch distances come from the same definitions that
 * execute the instructions, so text and behaviour agree on them.
 */
#include "machine/chips/tms32031/disassembler.h"

#include <array>
#include <cmath>
#include <string_view>

#include "base/text.h"
#include "machine/chips/instruction_text.h"
#include "machine/chips/tms32031/computations.h"
#include "machine/chips/tms32031/control.h"

namespace ivra {

using namespace tms32031;

namespace {

std::string register_name(uint32_t number) {
    constexpr std::array others{"dp", "ir0", "ir1", "bk", "sp", "st", "ie", "if", "iof", "rs", "re", "rc"};
    // Callers may pass a whole instruction word, as only the low 5 bits count. Numbers 28 to 31
    // have no name and appear as r28 to r31.
    number &= 31;
    if (number < 8) return "r" + std::to_string(number);
    if (number < 16) return "ar" + std::to_string(number - 8);
    return number < 28 ? others[number - 16] : "r" + std::to_string(number);
}

std::string indirect_text(uint32_t field, uint32_t displacement) {
    const std::string ar = register_name(8 + bits(field, 0, 3));
    const uint32_t mode = bits(field, 3, 5);
    if (mode == 24) return "*" + ar;
    if (mode == 25) return "*" + ar + "++(ir0)b";
    if (mode > 25) return "*0";
    constexpr std::array before{"+", "-", "++", "--", "", "", "", ""};
    constexpr std::array behind{"", "", "", "", "++", "--", "++", "--"};
    // The mode's upper two bits choose the step and its lower three the form. Field 0x21 with
    // displacement 1 is mode 4 on ar1, "*ar1++(1)". Field 0x72 is mode 14 on ar2, "*ar2++(ir0)%",
    // where % marks circular addressing.
    const std::string step = mode < 8 ? std::to_string(displacement) : mode < 16 ? "ir0" : "ir1";
    const uint32_t kind = mode % 8;
    return std::string("*") + before[kind] + ar + behind[kind] + "(" + step + ")" + (kind >= 6 ? "%" : "");
}

std::string float_text(TmsFloat value) {
    // The significand counts units of 2^-31, so 2^31 with exponent 0 gives 1. Zero is handled
    // apart from this formula.
    const double number = value.is_zero() ? 0 : std::ldexp(value.significand(), value.exponent - 31);
    return format_text("%.17g", number);
}

// The operand in the lower half of an instruction.
std::string source_text(char letter, uint32_t word) {
    switch (bits(word, 21, 2)) {
        case 0: return register_name(word);
        case 1: return "@" + hex(word & 0xFFFF);
        case 2: return indirect_text(bits(word, 8, 8), bits(word, 0, 8));
        default:
            if (letter == 'f') return float_text(TmsFloat::from_immediate(word));
            // An immediate of 0xFFFF is shown in hexadecimal for 'u' and as -1 for 's'.
            return letter == 'u' ? hex(word & 0xFFFF) : std::to_string(sign_extend(word, 16));
    }
}

std::string register_or_indirect(bool in_memory, uint32_t field) {
    // These forms have no displacement field, and compute_three() also uses a step of 1.
    return in_memory ? indirect_text(field, 1) : register_name(field);
}

// One of the four operands of a parallel multiplication and addition, numbered as in tms32031::OperandRoles.
std::string shared_operand(uint32_t word, unsigned number) {
    switch (number) {
        case 0: return register_name(bits(word, 19, 3));
        case 1: return register_name(bits(word, 16, 3));
        case 2: return indirect_text(bits(word, 8, 8), 1);
        default: return indirect_text(bits(word, 0, 8), 1);
    }
}

std::string condition_name(uint32_t condition) {
    // The order must match `holds` in conditions_of(). Number 11 doesn't exist, and numbers above
    // 20 also give "?".
    constexpr std::array names{"u", "lo", "ls", "hi",  "hs", "eq",  "ne", "lt",   "le",  "gt", "ge",
                               "?", "nv", "v",  "nuf", "uf", "nlv", "lv", "nluf", "luf", "zuf"};
    return condition < names.size() ? names[condition] : "?";
}

std::string operand_text(char letter, uint32_t word, uint32_t address) {
    // Looked up for every word, which works because two bits can't exceed the table's four
    // entries. With 1 in those bits, 'm' and 'n' are operands 0 and 2, while 'o' and 'p' are 3 and
    // 1. The order of the terms matters for subtraction.
    const OperandRoles& roles = operand_roles[bits(word, 24, 2)];
    switch (letter) {
        case 's':
        case 'u':
        case 'f': return source_text(letter, word);
        case 'd': return register_name(bits(word, 16, 5));
        case 'a': return register_or_indirect(bit(word, 21), bits(word, 8, 8));
        case 'b': return register_or_indirect(bit(word, 22), bits(word, 0, 8));

        case 'c': return condition_name(bits(word, 23, 5));
        case 'k': return condition_name(bits(word, 16, 5));
        case 'g': return bit(word, 21) ? "d" : "";
        case 't': return hex(bits(word, 0, 24));
        case 'e':
            // Distances count from the next instruction, hence the 1. At 0x100 a distance field of
            // 5 leads to 0x106, or to 0x108 for a delayed branch, where branch_distance() adds 2.
            // The mask wraps the sum to 24 bits.
            return bit(word, 25) ? hex((address + 1 + branch_distance(word)) & 0xFFFFFF)
                                 : register_name(word);
        case 'l': return register_name(8 + bits(word, 22, 3));
        case 'v': return std::to_string(bits(word, 0, 5));

        case 'x': return indirect_text(bits(word, 8, 8), 1);
        case 'y': return indirect_text(bits(word, 0, 8), 1);
        case 'h': return register_name(bits(word, 16, 3));
        case 'i': return register_name(bits(word, 22, 3));
        case 'j': return register_name(bits(word, 19, 3));
        case 'm': return shared_operand(word, roles.factors[0]);
        case 'n': return shared_operand(word, roles.factors[1]);
        case 'o': return shared_operand(word, roles.terms[0]);
        case 'p': return shared_operand(word, roles.terms[1]);
        // The product can only go to r0 or r1, and the sum to r2 or r3, so one bit selects each.
        case 'q': return register_name(bits(word, 23, 1));
        case 'r': return register_name(2 + bits(word, 22, 1));
        default: return hex(word);
    }
}

}  // namespace

std::string tms32031_disassemble(uint32_t word, uint32_t address) {
    return instruction_text(tms32031_instruction(word).name,
                            [&](char letter) { return operand_text(letter, word, address); });
}

}  // namespace ivra
