/*
 * Turns the bytes of one Z80 instruction into text and a length. run() reads the prefixes and the
 * opcode and picks a table entry, whose name serves as a template: write() replaces runs of small
 * letters by operands and puts the rest in lower case. All bytes come through next(), so operands
 * are read in the order in which the name mentions them, and the length is final only when the
 * text is done.
 */
#include "machine/chips/z80/disassembler.h"

#include <array>
#include <string_view>

#include "base/text.h"
#include "machine/chips/z80/control.h"
#include "machine/chips/z80/instructions.h"

namespace ivra {

namespace {

class Disassembly {
public:
    Disassembly(std::span<const uint8_t> code, uint16_t address) : code_(code), address_(address) {}

    Z80Text run() {
        opcode_ = next();
        // Of several prefixes the last one counts, but each adds to the length. The loop ends even
        // if the code holds only prefixes, because next() returns 0 after the end.
        for (; z80::is_index_prefix(opcode_); opcode_ = next()) index_ = opcode_ == 0xDD ? "ix" : "iy";
        const uint8_t group = opcode_;
        const Z80Instruction* instruction = &z80_instruction(Z80Group::Base, opcode_);
        // The displacement stands before an immediate operand and before the last opcode byte of
        // DD CB, so it is read ahead of both.
        if (indexed() && instruction->hl == Z80Hl::Memory) displacement_ = next();
        bool copied = false;
        if (group == 0xED) {
            // ED cancels a DD or FD before it, which then only adds to the length.
            index_ = "hl";
            opcode_ = next();
            instruction = &z80_instruction(Z80Group::Extended, opcode_);
        } else if (group == 0xCB) {
            opcode_ = next();
            // With an index prefix the operand is in memory whatever bits 0 to 2 say, so the entry
            // for (HL) is used. opcode_ keeps these bits for the copy: 0x00 looks up 0x06 and
            // appends ",b".
            instruction = &z80_instruction(Z80Group::Bits, indexed() ? (opcode_ & 0xF8) | 6 : opcode_);
            copied = indexed() && (opcode_ & 7) != 6 && (opcode_ & 0xC0) != 0x40;  // BIT copies nothing
        }
        hl_ = instruction->hl;
        std::string text = write(instruction->name);
        if (copied) text += "," + byte_register(opcode_ & 7);
        return {text, length_};
    }

private:
    bool indexed() const { return index_ != "hl"; }

    uint8_t next() {
        // Missing bytes read as 0 but are counted, so the length can exceed the size of the code.
        const uint8_t byte = length_ < code_.size() ? code_[length_] : 0;
        ++length_;
        return byte;
    }

    std::string write(std::string_view name) {
        constexpr std::string_view small_letters = "abcdefghijklmnopqrstuvwxyz";
        std::string text;
        while (!name.empty()) {
            const size_t operand = std::min(name.find_first_not_of(small_letters), name.size());
            if (operand != 0) {
                text += write_operand(name.substr(0, operand));
                name.remove_prefix(operand);
            } else if (name.starts_with("(HL)") && hl_ == Z80Hl::Memory && indexed()) {
                // Only memory operands get a displacement. Elsewhere the parenthesis is copied
                // alone and the next branch replaces HL, which gives "(ix)".
                text += "(" + std::string(index_) + signed_number(displacement_) + ")";
                name.remove_prefix(4);
            } else if (name.starts_with("HL") && hl_ == Z80Hl::Register) {
                text += index_;
                name.remove_prefix(2);
            } else {
                text += lower_ascii(name.substr(0, 1));
                name.remove_prefix(1);
            }
        }
        return text;
    }

    std::string write_operand(std::string_view operand) {
        constexpr std::array conditions{"nz", "z", "nc", "c", "po", "pe", "p", "m"};
        const unsigned field = opcode_ >> 3 & 7;
        if (operand == "d") return byte_register(field);
        if (operand == "s") return byte_register(opcode_ & 7);
        if (operand == "pp") return pair(field >> 1);
        if (operand == "cc") return conditions[z80::condition_number(opcode_)];
        if (operand == "b") return std::to_string(field);
        if (operand == "m") return std::to_string(z80::interrupt_mode(opcode_));
        if (operand == "t") return hex(opcode_ & 0x38, 2);
        if (operand == "n") return hex(next(), 2);
        if (operand == "e") {
            const auto distance = static_cast<int8_t>(next());
            // next() has already counted the distance byte, so address_ + length_ is the address
            // of the next instruction. The cast wraps the target to 16 bits.
            return hex(static_cast<uint16_t>(address_ + length_ + distance), 4);
        }
        // What remains is a word with its low byte first: 34 12 is 0x1234.
        const uint8_t low = next();
        return hex(next() << 8 | low, 4);
    }

    std::string byte_register(unsigned number) const {
        constexpr std::array names{"b", "c", "d", "e", "h", "l", "(hl)", "a"};
        // H and L keep their names beside a memory operand, as in "ld h,(ix+5)".
        const bool half_of_index = indexed() && hl_ == Z80Hl::Register && (number == 4 || number == 5);
        return (half_of_index ? std::string(index_) : "") + names[number];
    }

    std::string pair(unsigned number) const {
        constexpr std::array names{"bc", "de", "hl", "sp"};
        return number == 2 ? std::string(index_) : names[number];
    }

    static std::string signed_number(uint8_t value) { return format_text("%+d", static_cast<int8_t>(value)); }

    std::span<const uint8_t> code_;
    uint16_t address_;
    size_t length_ = 0;
    // "hl" also means that no index prefix is in effect.
    std::string_view index_ = "hl";
    uint8_t opcode_ = 0;
    uint8_t displacement_ = 0;
    Z80Hl hl_ = Z80Hl::Unused;
};

}  // namespace

Z80Text z80_disassemble(std::span<const uint8_t> code, uint16_t address) {
    return Disassembly(code, address).run();
}

}  // namespace ivra
