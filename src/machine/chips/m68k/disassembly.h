// Writes an instruction as text: the name from its row in the instruction table, with the program's operands
// filled in.
//
// In a row's name, small letters stand for operands:
//
//   z   the size in bits 6 and 7
//   e   the effective address in bits 0 to 5
//   d   the effective address of MOVE's destination
//   x   the register number in bits 9 to 11
//   y   the register number in bits 0 to 2
//   q   a number from 1 to 8
//   n   a number from 1 to 8, or a register
//   s   the signed byte in bits 0 to 7
//   v   the number in bits 0 to 3
//   cc  a condition
//   b   the target of a branch
//   t   the target of a branch whose distance is always in the next word
//   i   an immediate operand of the instruction's size
//   ib  an immediate byte
//   iw  an immediate word
//   p   a displacement
//   l   a list of registers
#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>

#include "base/text.h"
#include "machine/chips/m68k/instruction.h"
#include "machine/chips/m68k/text.h"

namespace ivra::m68k {

class Disassembly {
public:
    Disassembly(std::span<const uint8_t> code, uint32_t address)
        : code_(code), address_(address), opcode_(next_word()) {}
    virtual ~Disassembly() = default;

    uint16_t opcode() const { return opcode_; }

    M68kText write(std::string_view name) {
        constexpr std::string_view small_letters = "abcdefghijklmnopqrstuvwxyz";
        begin(name);
        std::string text;
        while (!name.empty()) {
            const size_t operand = std::min(name.find_first_not_of(small_letters), name.size());
            text += operand != 0 ? write_operand(name.substr(0, operand)) : lower_ascii(name.substr(0, 1));
            name.remove_prefix(std::max<size_t>(operand, 1));
        }
        return {text, length_};
    }

protected:
    // Called before the operands are written as text. Reads the instruction's extension word, if there is
    // one. In MOVEM, for example, this is the list of registers.
    virtual void begin(std::string_view& name) {
        const size_t dot = name.find('.');
        const char size = dot != name.npos ? name[dot + 1] : 'W';
        size_ = size == 'z' ? "BWL"[opcode_ >> 6 & 3] : size;
        if (name.find('l') != name.npos) extension_ = next_word();
    }

    virtual std::string write_operand(std::string_view letters) {
        if (letters == "z") return lower_ascii(std::string_view(&size_, 1));
        if (letters == "e") return effective_address(opcode_);
        if (letters == "d") return effective_address(move_destination(opcode_));
        if (letters == "x") return std::to_string(reg_x(opcode_));
        if (letters == "y") return std::to_string(reg_y(opcode_));
        if (letters == "q") return std::to_string(quick(opcode_));
        if (letters == "n")
            return opcode_ & 0x20 ? reg(reg_x(opcode_)) : "#" + std::to_string(quick(opcode_));
        if (letters == "s") return std::to_string(static_cast<int8_t>(opcode_));
        if (letters == "v") return std::to_string(opcode_ & 15);
        if (letters == "cc") return condition_name();
        if (letters == "b") return branch_target(static_cast<int8_t>(opcode_));
        if (letters == "t") return branch_target(0);
        if (letters == "i") return immediate(size_);
        if (letters == "ib") return immediate('B');
        if (letters == "iw") return immediate('W');
        if (letters == "p") return std::to_string(static_cast<int16_t>(next_word()));
        return register_list();
    }

    virtual std::string indexed(const std::string& base) {
        const uint32_t here = next_address();
        const uint16_t extension = next_word();
        const std::string distance = displacement(base, here, static_cast<int8_t>(extension));
        return "(" + distance + "," + base + "," + index_register(extension) + ")";
    }
    // For PC-relative addresses, returns the target address instead of the displacement.
    static std::string displacement(std::string_view base, uint32_t here, int32_t distance) {
        return base == "pc" ? hex(here + distance) : std::to_string(distance);
    }

    uint16_t next_word() {
        const auto next_byte = [&] { return length_ < code_.size() ? code_[length_++] : (++length_, 0); };
        const unsigned high = next_byte();
        return static_cast<uint16_t>(high << 8 | next_byte());
    }
    uint32_t next_long() {
        const uint32_t high = next_word();
        return high << 16 | next_word();
    }
    uint32_t next_address() const { return address_ + static_cast<uint32_t>(length_); }

    // D0 to D7, A0 to A7.
    static std::string reg(unsigned number) { return (number < 8 ? "d" : "a") + std::to_string(number & 7); }
    static std::string index_register(uint16_t extension) {
        return reg(extension >> 12) + (extension & 0x0800 ? ".l" : ".w");
    }

    uint16_t extension_ = 0;

private:
    std::string immediate(char size) {
        if (size == 'L') return hex(next_long());
        return hex(next_word() & (size == 'B' ? 0xFF : 0xFFFF));
    }

    std::string effective_address(unsigned operand) {
        const std::string a = reg(8 + (operand & 7));
        switch (mode_of(operand)) {
            case Mode::DataRegister: return reg(operand & 7);
            case Mode::AddressRegister: return a;
            case Mode::Indirect: return "(" + a + ")";
            case Mode::Increment: return "(" + a + ")+";
            case Mode::Decrement: return "-(" + a + ")";
            case Mode::Displaced: return displaced(a);
            case Mode::Indexed: return indexed(a);
            case Mode::ShortAbsolute: return hex(next_word()) + ".w";
            case Mode::LongAbsolute: return hex(next_long()) + ".l";
            case Mode::PcDisplaced: return displaced("pc");
            case Mode::PcIndexed: return indexed("pc");
            default: return "#" + immediate(size_);
        }
    }

    std::string displaced(const std::string& base) {
        const uint32_t here = next_address();
        return "(" + displacement(base, here, static_cast<int16_t>(next_word())) + "," + base + ")";
    }

    std::string branch_target(int8_t distance) {
        const uint32_t here = next_address();
        return hex(here + (distance != 0 ? distance : static_cast<int16_t>(next_word())));
    }

    std::string condition_name() const {
        constexpr std::array names{"t",  "f",  "hi", "ls", "cc", "cs", "ne", "eq",
                                   "vc", "vs", "pl", "mi", "ge", "lt", "gt", "le"};
        return names[opcode_ >> 8 & 15];
    }

    // "d0-d3/a6"
    std::string register_list() const {
        const bool reversed = mode_of(opcode_) == Mode::Decrement;
        const auto listed = [&](unsigned number) {
            return number < 16 && extension_ >> (reversed ? 15 - number : number) & 1;
        };
        std::string text;
        for (unsigned first = 0; first < 16; ++first) {
            if (!listed(first)) continue;
            unsigned last = first;
            while (listed(last + 1) && last != 7) ++last;
            text += (text.empty() ? "" : "/") + reg(first) + (last != first ? "-" + reg(last) : "");
            first = last;
        }
        return text.empty() ? "#0" : text;
    }

    std::span<const uint8_t> code_;
    uint32_t address_;
    size_t length_ = 0;
    uint16_t opcode_;
    char size_ = 'W';  // B, W or L
};

}  // namespace ivra::m68k
