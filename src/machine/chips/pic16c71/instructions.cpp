/*
 * Maps instruction words to their names and functions. A search through the mask and value rows
 * gives the full row, which the disassembler uses for names. Execution avoids that search: the
 * same rows are expanded at compile time into an array with one function per instruction number.
 */
#include "machine/chips/pic16c71/instructions.h"

#include "machine/chips/pic16c71/arithmetic.h"
#include "machine/chips/pic16c71/control.h"
#include "machine/chips/pic16c71/moves.h"

namespace ivra {

using namespace pic16c71;

namespace {

// Lower-case letters in names stand for operands: a file register (f), the destination of the result (d), a
// bit number (b), a byte (k) or an address (a).
constexpr Pic16c71Instruction table[] = {
    {0x3FFF, 0x0008, "RETURN", return_},
    {0x3FFF, 0x0009, "RETFIE", retfie},
    {0x3FFF, 0x0063, "SLEEP", sleep},
    {0x3FFF, 0x0064, "CLRWDT", clrwdt},
    {0x3F80, 0x0080, "MOVWF f", movwf},
    {0x3F80, 0x0100, "CLRW", compute<zero>},
    {0x3F80, 0x0180, "CLRF f", compute<zero>},
    {0x3F00, 0x0200, "SUBWF f,d", compute<subtract_w>},
    {0x3F00, 0x0300, "DECF f,d", compute<decrement>},
    {0x3F00, 0x0400, "IORWF f,d", compute<or_>},
    {0x3F00, 0x0500, "ANDWF f,d", compute<and_>},
    {0x3F00, 0x0600, "XORWF f,d", compute<xor_>},
    {0x3F00, 0x0700, "ADDWF f,d", compute<add>},
    {0x3F00, 0x0800, "MOVF f,d", compute<keep>},
    {0x3F00, 0x0900, "COMF f,d", compute<complement>},
    {0x3F00, 0x0A00, "INCF f,d", compute<increment>},
    {0x3F00, 0x0B00, "DECFSZ f,d", decfsz},
    {0x3F00, 0x0C00, "RRF f,d", rotate<rotate_right>},
    {0x3F00, 0x0D00, "RLF f,d", rotate<rotate_left>},
    {0x3F00, 0x0E00, "SWAPF f,d", swapf},
    {0x3F00, 0x0F00, "INCFSZ f,d", incfsz},
    {0x3C00, 0x1000, "BCF f,b", bcf},
    {0x3C00, 0x1400, "BSF f,b", bsf},
    {0x3C00, 0x1800, "BTFSC f,b", btfsc},
    {0x3C00, 0x1C00, "BTFSS f,b", btfss},
    {0x3800, 0x2000, "CALL a", call},
    {0x3800, 0x2800, "GOTO a", goto_},
    {0x3C00, 0x3000, "MOVLW k", movlw},
    {0x3C00, 0x3400, "RETLW k", retlw},
    {0x3F00, 0x3800, "IORLW k", compute_literal<or_>},
    {0x3F00, 0x3900, "ANDLW k", compute_literal<and_>},
    {0x3F00, 0x3A00, "XORLW k", compute_literal<xor_>},
    {0x3E00, 0x3C00, "SUBLW k", compute_literal<subtract_w>},
    {0x3E00, 0x3E00, "ADDLW k", compute_literal<add>},
    {0x0000, 0x0000, "NOP", nop},
};

// The search needs no end check, because the last row has mask 0 and matches whatever is left. For
// example, 0x3B00 fits no earlier row and so runs as NOP.
constexpr const Pic16c71Instruction& find(uint16_t word) {
    const Pic16c71Instruction* row = table;
    while ((word & row->mask) != row->value) ++row;
    return *row;
}

constexpr auto functions = [] {
    std::array<Pic16c71Function, 255> made{};
    // Tries one word per function number: 0 to 0x7F singly, then 0x80 to 0x3F80 in steps of 0x80,
    // which makes 128 + 127 = 255 entries. One word can speak for its group of 128 because no row
    // that matches words from 0x80 up tests the low 7 bits. A new row must keep to this.
    for (unsigned word = 0; word < 0x4000; word += word < 0x80 ? 1 : 0x80) {
        const auto first = static_cast<uint16_t>(word);
        made[pic16c71_function_number(first)] = find(first).execute;
    }
    return made;
}();

}  // namespace

const std::array<Pic16c71Function, 255> pic16c71_functions = functions;

const Pic16c71Instruction& pic16c71_instruction(uint16_t word) {
    return find(word);
}

}  // namespace ivra
