/*
 * Builds the text of an instruction from a pattern. The instruction table supplies a name with
 * placeholder letters, and instruction_text() calls operand_text() to replace a letter with the
 * part of the word it stands for. The helpers decode fields with the same functions as the
 * interpreter, such as reg(), immediate() and branch_distance(), so a change to those also changes
 * the text. The condition is inserted last, once the mnemonic is complete.
 */
#include "machine/chips/arm7/disassembler.h"

#include <array>
#include <string_view>

#include "base/text.h"
#include "machine/chips/arm7/control.h"
#include "machine/chips/arm7/instructions.h"
#include "machine/chips/instruction_text.h"

namespace ivra {

using namespace arm7;

namespace {

constexpr std::array register_names{"r0", "r1", "r2",  "r3",  "r4",  "r5", "r6", "r7",
                                    "r8", "r9", "r10", "r11", "r12", "sp", "lr", "pc"};

std::string register_at(uint32_t word, unsigned low_bit) {
    return register_names[reg(word, low_bit)];
}

// Rm, shifted by a constant or a register.
std::string shifted_register(uint32_t word) {
    constexpr std::array names{"lsl", "lsr", "asr", "ror"};
    const auto kind = static_cast<Shift>(bits(word, 5, 2));
    const uint32_t amount = bits(word, 7, 5);
    const std::string value = register_at(word, 0), shifted = value + ", " + names[bits(word, 5, 2)] + " ";
    if (bit(word, 4)) return shifted + register_at(word, 8);
    if (amount != 0) return shifted + "#" + std::to_string(amount);
    // LSL by 0 is no shift at all, so only the register is printed. For the other kinds, an amount
    // of 0 has the special meanings that shift_by_constant() gives it.
    if (kind == Shift::Lsl) return value;
    return kind == Shift::Ror ? value + ", rrx" : shifted + "#32";
}

// The text of an address. `offset` comes from one of the next two functions, and has a minus sign if the
// instruction subtracts it.
std::string address_text(uint32_t word, const std::string& offset) {
    const std::string base = "[" + register_at(word, 16);
    // Bit 24 is clear if the offset is applied after the access, so it stands outside the
    // brackets. Otherwise, bit 21 adds the "!" for writing the address back.
    if (!bit(word, 24)) return base + "], " + offset;
    return base + ", " + offset + (bit(word, 21) ? "]!" : "]");
}
std::string offset_number(uint32_t word, uint32_t number) {
    return (bit(word, 23) ? "#" : "#-") + hex(number);
}
std::string offset_register(uint32_t word) {
    return (bit(word, 23) ? "" : "-") + shifted_register(word);
}

std::string register_list(uint32_t word) {
    std::string text;
    for (unsigned number = 0; number < 16; ++number)
        if (bit(word, number)) text += (text.empty() ? "" : ", ") + std::string(register_names[number]);
    return "{" + text + (bit(word, 22) ? "}^" : "}");
}

std::string status_register(uint32_t word) {
    const std::string name = bit(word, 22) ? "spsr" : "cpsr";
    if (!bit(word, 21)) return name;  // MRS reads the whole register
    std::string fields = "_";
    // Goes from the highest field to the lowest, so bits 19 and 16 together give "_fc".
    for (const unsigned field : {3, 2, 1, 0})
        if (bit(word, 16 + field)) fields += "cxsf"[field];
    return name + fields;
}

std::string operand_text(char letter, uint32_t word, uint32_t address) {
    switch (letter) {
        case 'd': return register_at(word, 12);
        case 'n': return register_at(word, 16);
        case 'm': return register_at(word, 0);
        case 'r': return register_at(word, 8);
        case 's': return bit(word, 20) ? "s" : "";
        // Bit 21 only means "t" if the offset is applied after the access. Otherwise
        // address_text() shows it as "!".
        case 't': return !bit(word, 24) && bit(word, 21) ? "t" : "";
        // Bit 23 chooses between decrement and increment, and bit 24 between after and before. For
        // example, 0b10 is "db".
        case 'i': return std::array{"da", "ia", "db", "ib"}[bits(word, 23, 2)];
        case 'w': return bit(word, 21) ? "!" : "";
        case 'o': return bit(word, 25) ? "#" + hex(immediate(word)) : shifted_register(word);
        case 'a':
            // Here a set bit 25 means a register, the opposite of its meaning for 'o'.
            return address_text(word,
                                bit(word, 25) ? offset_register(word) : offset_number(word, word & 0xFFF));
        case 'h':
            // Clears bits 4 to 11, which are not a shift in this format. shifted_register() then
            // sees LSL by 0 and prints only Rm.
            return address_text(word, bit(word, 22) ? offset_number(word, small_number(word))
                                                    : offset_register(word & ~0xFF0u));
        case 'l': return register_list(word);
        case 'p': return status_register(word);
        // Adds 8 because the distance counts from R15, so the text shows the absolute target.
        case 'e': return hex(address + 8 + branch_distance(word));
        case 'c': return hex(word & 0xFFFFFF);
        default: return hex(word);
    }
}

}  // namespace

std::string arm7_disassemble(uint32_t word, uint32_t address) {
    constexpr std::array conditions{"eq", "ne", "cs", "cc", "mi", "pl", "vs", "vc",
                                    "hi", "ls", "ge", "lt", "gt", "le", "",   "nv"};
    std::string text = instruction_text(arm7_instruction(word).name,
                                        [&](char letter) { return operand_text(letter, word, address); });
    // The condition belongs at the end of the mnemonic, which is where the first space is: "ldrb
    // r0" becomes "ldrbeq r0". A text without a space gets no condition.
    if (const size_t end = text.find(' '); end != std::string::npos) text.insert(end, conditions[word >> 28]);
    return text;
}

}  // namespace ivra
