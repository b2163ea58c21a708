/*
 * Turns an instruction word into text by filling in the pattern that the instruction table holds
 * for its form and opcode. c82_mp_disassemble looks up the pattern, and c82_mp_operand supplies
 * the text for a letter in it. The helpers read the bit fields themselves and share no decoding
 * with floats.cpp, so a change to a floating-point encoding has to be made in both places. No
 * state is kept between calls.
 */
#include "machine/chips/c82/mp/disassembler.h"

#include <string_view>

#include "base/bytes.h"
#include "base/text.h"
#include "machine/chips/c82/mp/instructions.h"
#include "machine/chips/instruction_text.h"

namespace ivra {

using namespace c82_mp;

namespace {

struct Instruction {
    uint32_t word, next, address;

    Form form() const { return form_of(word); }
    // In the short form, the number is the low 15 bits of the word itself, read here without a
    // sign: 0 to 32767.
    uint32_t number() const { return form() == Form::Long ? next : word & 0x7FFF; }
    bool small_is_signed() const { return c82_mp_instruction(word).small_is_signed; }
};

// The mask lets callers pass a word that is shifted but still has other fields above the register
// number, as in word >> 22.
std::string register_name(uint32_t number) {
    return "r" + std::to_string(number & 31);
}

// In a short instruction, bit 14 is the sign: 0x4000 gives -16384 and 0x3FFF gives 16383. A long
// operand already has 32 bits.
int32_t signed_number(const Instruction& i) {
    return i.form() == Form::Long ? static_cast<int32_t>(i.next) : sign_extend(i.word, 15);
}

std::string operand(const Instruction& i) {
    if (i.form() == Form::Register) return register_name(i.word);
    return i.small_is_signed() ? std::to_string(signed_number(i)) : hex(i.number());
}

std::string target(const Instruction& i) {
    if (i.form() == Form::Register) return register_name(i.word);
    // The offset counts words from the branch itself. Unsigned arithmetic wraps, so backward
    // branches work: at 0x1000, an offset of -2 adds 0xFFFFFFF8 and gives 0xFF8.
    return hex(i.address + 4 * static_cast<uint32_t>(signed_number(i)));
}

std::string control_register(const Instruction& i) {
    if (i.form() == Form::Register) return register_name(i.word);
    const C82MpControl* const control = find_c82_control(c82_mp_controls, i.number());
    return control ? control->name_of(i.number()) : hex(i.number());
}

// The bits from 27 up mean greater, equal and less, and they combine: 3 is greater or equal, 5 is
// not equal. The two bits above them are the size.
std::string condition(uint32_t word) {
    constexpr const char* signs[] = {"never", "gt0", "eq0", "ge0", "lt0", "ne0", "le0", "always"};
    constexpr const char* sizes[] = {".b", ".h", ".w", ".w"};
    return std::string(signs[bits(word, 27, 3)]) + sizes[word >> 30];
}

char type_name(uint32_t type) {
    return "sdiu"[type & 3];
}

std::string scalar_types(uint32_t word) {
    const char x = type_name(bits(word, 5, 2)), y = type_name(bits(word, 7, 2)),
               result = type_name(bits(word, 9, 2));
    // A conversion (4) has no second operand. Its bits 7 and 8 are a rounding mode, shown as a
    // digit: x = 1, result = 2 and mode 1 give ".di1".
    switch (bits(word, 13, 3)) {
        case 4: return {'.', x, result, static_cast<char>('0' + bits(word, 7, 2))};
        case 5: return {'.', x, y};
        case 7: return {'.', x, result};
        default: return {'.', x, y, result};
    }
}

// --- Vector instructions

bool accesses_memory(uint32_t word) {
    return bit(word, 6) || bit(word, 10);
}
std::string accumulator(uint32_t word) {
    return "a" + std::to_string(bits(word, 16, 1) << 1 | bits(word, 11, 1));
}
bool has_result_d(uint32_t word) {
    return !bit(word, 7) || (!accesses_memory(word) && bit(word, 9) && word >> 27 != 0);
}
// Only a double (type 1) with 0 in field n goes to the accumulator. This matches target_of in
// floats.cpp for VectorConvert.
bool has_result_n(uint32_t word) {
    return bits(word, 7, 2) != 1 || bits(word, 22, 5) != 0;
}

std::string vector_types(uint32_t word) {
    const bool from_whole = bits(word, 13, 3) == 5, converts = bits(word, 13, 3) == 4;
    return {'.', type_name(bits(word, 5, 1) | (from_whole ? 2 : 0)),
            type_name(bits(word, 7, converts ? 2 : 1))};
}
std::string accumulating_type(uint32_t word) {
    const bool multiplies = bits(word, 13, 3) >= 6;
    std::string text(bit(word, 7) ? multiplies && !has_result_d(word) ? ".a" : ".d" : ".s");
    return bit(word, 8) ? text + "z" : text;
}

std::string memory_access(uint32_t word) {
    if (!accesses_memory(word)) return "";
    const char* const name = !bit(word, 10) ? " || st" : bit(word, 6) ? " || ld1" : " || ld0";
    return name + std::string(bit(word, 9) ? "d " : " ") + register_name(word >> 27);
}

}  // namespace

std::string c82_mp_operand(char letter, uint32_t word, uint32_t next, uint32_t address) {
    const Instruction i{word, next, address};
    switch (letter) {
        case 'd': return register_name(word >> 27);
        case 'n': return register_name(word >> 22);
        case 's': return operand(i);
        case 'e': return target(i);
        // The field holds the bit's number inverted: 31 stands for bit 0.
        case 'b': return std::to_string(31 - (word >> 27));
        case 'q': return condition(word);
        case 'c': return control_register(i);
        // In the short form, bit 11 is part of the 15-bit offset, so it can't be a flag there.
        case 'g': return i.form() != Form::Short && bit(word, 11) ? " *" : "";
        case 'k': return i.form() == Form::Register ? register_name(word) : std::to_string(word & 31);
        case 'w': return std::to_string(bits(word, 5, 5));
        case 'i': return hex(word);

        case 'f': return std::string(bit(word, 10) ? "r" : "") + (bit(word, 11) ? "i" : "");
        case 'p': return bit(word, 27) ? "s" : "";
        case 't': return scalar_types(word);
        case 'x': return vector_types(word);
        case 'z': return accumulating_type(word);

        case 'l': return accumulator(word);
        case 'o': return has_result_n(word) ? register_name(word >> 22) : accumulator(word);
        case 'v': return bit(word, 7) && bits(word, 22, 5) == 0 ? "" : register_name(word >> 22) + ", ";
        case 'u': return has_result_d(word) ? register_name(word >> 27) + ", " : "";
        case 'm': return memory_access(word);
        default: return "?";
    }
}

std::string c82_mp_disassemble(uint32_t word, uint32_t next, uint32_t address) {
    return instruction_text(c82_mp_instruction(word).name,
                            [&](char letter) { return c82_mp_operand(letter, word, next, address); });
}

}  // namespace ivra
