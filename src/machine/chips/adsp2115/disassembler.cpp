/*
 * Turns one instruction word into a line of assembly text. The instruction tables supply a name in
 * which small letters stand for operands; write() has instruction_text() replace them, and
 * operand_text() decodes each letter from the word's bits. The letter for a computation leads back
 * into write() with that computation's own name, which is why write() is declared before its
 * definition. The decoding shares its bit helpers and the mode table with the code that executes
 * instructions, so a change there also changes the text.
 */
#include "machine/chips/adsp2115/disassembler.h"

#include <array>
#include <string_view>

#include "base/text.h"
#include "machine/chips/adsp2115/instructions.h"
#include "machine/chips/adsp2115/moves.h"
#include "machine/chips/adsp2115/shifter.h"
#include "machine/chips/instruction_text.h"

namespace ivra {

using namespace adsp2115;

namespace {

std::string register_name(unsigned group, unsigned number) {
    constexpr std::array computation{"ax0", "ax1", "mx0", "mx1", "ay0", "ay1", "my0", "my1",
                                     "si",  "se",  "ar",  "mr0", "mr1", "mr2", "sr0", "sr1"};
    constexpr std::array special{"astat", "mstat",   "sstat",  "imask",     "icntl", "cntr",
                                 "sb",    "px",      "rx0",    "tx0",       "rx1",   "tx1",
                                 "ifc",   "owrcntr", "unused", "toppcstack"};
    if (group == 0) return computation[number];
    if (group == 3) return special[number];
    // Numbers 8 to 15 both show an L register, as read_register() reads them. Group 2, number 6
    // gives "m6".
    return "imll"[number / 4] + std::to_string(4 * (group - 1) + number % 4);
}

// The I and M registers that an address generator uses.
std::string generator_text(unsigned first, uint32_t word) {
    return "i" + std::to_string(first + bits(word, 2, 2)) + ", m" + std::to_string(first + bits(word, 0, 2));
}

// Each condition sits beside its opposite, so flipping bit 0 of the index negates it. Entry 15 is
// reached only that way, from 14, because both functions below handle `condition_always` first.
constexpr std::array conditions{"eq", "ne",     "gt",  "le",  "lt", "ge",     "av",     "not av",
                                "ac", "not ac", "neg", "pos", "mv", "not mv", "not ce", "ce"};
std::string condition_text(unsigned condition) {
    return condition == condition_always ? "" : std::string("if ") + conditions[condition] + " ";
}
// A DO instruction contains the condition for repeating its loop, such as "not ce". Its text shows when the
// loop ends: "until ce".
std::string end_text(unsigned condition) {
    // A loop that repeats while condition 0 ("eq") holds is shown as "until ne".
    return condition == condition_always ? "forever" : conditions[condition ^ 1];
}

// --- Lists of actions

class List {
public:
    void add(const char* action, const char* name) {
        if (!text_.empty()) text_ += ", ";
        text_.append(action).append(" ").append(name);
    }
    std::string text() const { return text_.empty() ? "nop" : text_; }

private:
    std::string text_;
};

std::string stacks_text(uint32_t word) {
    List list;
    if (bit(word, 4)) list.add("pop", "pc");
    if (bit(word, 3)) list.add("pop", "loop");
    if (bit(word, 2)) list.add("pop", "cntr");
    // Bit 1 says whether the status stack is used at all, and bit 0 selects the direction.
    if (bit(word, 1)) list.add(bit(word, 0) ? "pop" : "push", "sts");
    return list.text();
}
std::string modes_text(uint32_t word) {
    List list;
    // The upper bit of a mode's pair requests a change and the lower bit is the new value. A pair
    // of 01 therefore changes nothing and is left out.
    for (const Mode& mode : modes)
        if (bit(word, mode.place + 1)) list.add(bit(word, mode.place) ? "ena" : "dis", mode.name);
    return list.text();
}
std::string pins_text(uint32_t word) {
    // Indexed by PinChange, so the order must match that enum.
    constexpr std::array actions{"", "toggle", "reset", "set"};
    constexpr std::array pins{"flag_out", "fl0", "fl1", "fl2"};
    List list;
    for (unsigned pin = 0; pin < pins.size(); ++pin) {
        const PinChange change = pin_change(word, pin);
        if (change != PinChange::None) list.add(actions[static_cast<size_t>(change)], pins[pin]);
    }
    return list.text();
}

// --- Operands. Each small letter in an instruction's name stands for an operand, such as x in "a = NOT x".

std::string write(std::string_view name, uint32_t word);

std::string operation_text(uint32_t word) {
    const unsigned opcode = bits(word, 16, 8);
    if (opcode < 0x20) return write(adsp2115_shift(word).name, word);
    // From opcode 0xC0 on, bits 18 to 21 name the two loaded registers, so bit 18 cannot choose
    // the feedback register. The converted word lets the usual operand letters work.
    return write(adsp2115_computation(word).name, opcode < 0xC0 ? word : operation_beside_two_loads(word));
}

std::string shifted_text(uint32_t word) {
    const bool immediate = bits(word, 16, 8) == 0x0F;
    // SI is passed twice because the shifter has one input register of its own. The low byte is a
    // signed distance: 0xFC gives "by -4".
    return register_name(0, x_register(word, reg_si, reg_si)) +
           (immediate ? " by " + std::to_string(static_cast<int8_t>(word)) : "");
}

std::string y_text(uint32_t word, unsigned first, const char* feedback) {
    const unsigned number = bits(word, 11, 2);
    // Follows y_operand(): two registers of the unit, then its feedback register, then the
    // constant 0.
    return number < 2 ? register_name(0, first + number) : number == 2 ? feedback : "0";
}

std::string operand_text(char letter, uint32_t word) {
    // Bit 17 tells the arithmetic unit from the multiplier, and so decides which registers x and y
    // mean.
    const bool arithmetic = bit(word, 17);
    switch (letter) {
        case 'o': return operation_text(word);
        case 's': return shifted_text(word);
        case 'x':
            return register_name(
                0, arithmetic ? x_register(word, reg_ax0, reg_ax1) : x_register(word, reg_mx0, reg_mx1));
        case 'y': return arithmetic ? y_text(word, reg_ay0, "af") : y_text(word, reg_my0, "mf");
        case 'a': return into_feedback(word) ? "af" : "ar";
        case 'm': return into_feedback(word) ? "mf" : "mr";

        case 'p': return register_name(0, moved_register(word));
        case 'q': return register_name(0, word & 15);
        case 'd': return register_name(bits(word, 10, 2), bits(word, 4, 4));
        case 'e': return register_name(bits(word, 8, 2), word & 15);
        case 'g': return register_name(group(word), word & 15);
        // Bits 6 and 7 select I4 to I7, the same registers that jump_indirect() uses.
        case 'h': return register_name(2, bits(word, 6, 2));
        // Two bits cover AX0, AX1, MX0 and MX1 here, and AY0, AY1, MY0 and MY1 for z.
        case 'r': return register_name(0, reg_ax0 + bits(word, 18, 2));
        case 'z': return register_name(0, reg_ay0 + bits(word, 20, 2));

        case 'i': return generator_text(0, word);
        case 'j': return generator_text(4, word);
        // The same fields as for j, but four bits higher in the word.
        case 'k': return generator_text(4, word >> 4);
        case 'f': return hex(flag_in_target(word), 4);
        case 'n':
        case 't': return hex(target(word), 4);
        case 'w': return hex(bits(word, 4, 16), 4);

        case 'c': return condition_text(word & 15);
        case 'l': return end_text(word & 15);
        case 'b': return pins_text(word);
        case 'u': return modes_text(word);
        // Any letter without a case of its own shows the stack actions.
        default: return stacks_text(word);
    }
}

std::string write(std::string_view name, uint32_t word) {
    return instruction_text(name, [&](char letter) { return operand_text(letter, word); });
}

}  // namespace

std::string adsp2115_disassemble(uint32_t word) {
    std::string text = write(adsp2115_instruction(word).name, word);
    // Leaves out the "nop" of a move without a computation.
    if (text.starts_with("nop, ")) text.erase(0, 5);
    // Both tests include the comma, so a plain "nop" stays, and "nop, nop" shrinks to a single
    // "nop".
    if (text.ends_with(", nop")) text.erase(text.size() - 5);
    return text;
}

}  // namespace ivra
