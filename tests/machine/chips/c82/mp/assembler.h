// Assembles instructions of the C82's master processor, in the syntax of its disassembler.
//
// To find the bits of an operand, the assembler tries all values. The right value is the one for which the
// disassembler returns the given text.
#pragma once

#include <charconv>
#include <cstdint>
#include <optional>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

#include "base/text.h"
#include "machine/chips/c82/mp/disassembler.h"
#include "machine/chips/c82/mp/instructions.h"

namespace ivra {

class C82MpAssembler {
public:
    // Returns one word or two. Throws if there is no such instruction.
    static std::vector<uint32_t> assemble(std::string_view text, uint32_t address) {
        using c82_mp::Form;
        for (const Form form : {Form::Short, Form::Register, Form::Long}) {
            for (uint32_t opcode = 0; opcode < 128; ++opcode) {
                const uint32_t word = form == Form::Short
                                          ? opcode << 15
                                          : opcode << 13 | 0x00300000 | (form == Form::Long ? 0x1000 : 0);
                if (c82_mp::form_of(word) != form) continue;  // the short form has no opcodes from 96 on
                C82MpAssembler attempt{text, address, form, word};
                if (!attempt.read(c82_mp_instruction(word).name)) continue;
                if (form == Form::Long) return {attempt.word_, attempt.next_};
                return {attempt.word_};
            }
        }
        throw std::runtime_error("no instruction: " + std::string(text));
    }

private:
    C82MpAssembler(std::string_view text, uint32_t address, c82_mp::Form form, uint32_t word)
        : rest_(text), address_(address), form_(form), word_(word) {}

    bool read(std::string_view name) {
        for (const char c : name) {
            if (c < 'a' || c > 'z') {
                if (!rest_.starts_with(lower_ascii(std::string_view(&c, 1)))) return false;
                rest_.remove_prefix(1);
            } else if (form_ != c82_mp::Form::Register && (c == 's' || c == 'e' || c == 'c')) {
                if (!read_number(c)) return false;
            } else if (!read_bits(c)) {
                return false;
            }
        }
        return rest_.empty();
    }

    // In an instruction's name, lower-case letters stand for operands. Returns a mask of the instruction's
    // bits that contain the operand.
    static uint32_t mask_of(char letter) {
        switch (letter) {
            case 'd':
            case 'b':
            case 'q':
            case 'u': return 0xF8000000;
            case 'n':
            case 'v': return 0x07C00000;
            case 's':
            case 'e':
            case 'c':
            case 'k': return 0x1F;
            case 'w': return 0x3E0;
            case 'g': return 0x800;
            case 'f': return 0xC00;
            case 'p': return 0x08000000;
            case 't': return 0x7E0;
            case 'x': return 0x1A0;
            case 'z': return 0xF8000380;
            case 'l': return 0x10800;
            case 'o': return 0x07C10800;
            case 'm': return 0xF8000640;
            default: return 0;
        }
    }

    // Finds the bits of an operand. If several texts match, the longest text wins. For example, "r12, r3"
    // begins with "r1", but also with "r12".
    bool read_bits(char letter) {
        const uint32_t mask = mask_of(letter), first = word_ & mask;
        std::optional<size_t> longest;
        // The search begins with the current value of these bits, because an earlier operand may have set
        // some of them. If several values have the same text, the first value wins.
        uint32_t best = 0, value = first;
        do {
            const std::string text = c82_mp_operand(letter, (word_ & ~mask) | value, 0, address_);
            if (rest_.starts_with(text) && (!longest || text.size() > *longest)) {
                longest = text.size();
                best = value;
            }
            value = (value - mask) & mask;
        } while (value != first);
        if (!longest) return false;
        word_ = (word_ & ~mask) | best;
        rest_.remove_prefix(*longest);
        return true;
    }

    bool read_number(char letter) {
        std::optional<int64_t> value = letter == 'c' ? take_control() : std::nullopt;
        if (!value) value = take_number();
        if (!value) return false;
        if (letter == 'e') value = static_cast<int32_t>(static_cast<uint32_t>(*value) - address_) / 4;
        if (form_ == c82_mp::Form::Long) {
            next_ = static_cast<uint32_t>(*value);
            return true;
        }
        word_ |= static_cast<uint32_t>(*value) & 0x7FFF;
        const bool is_signed = c82_mp_instruction(word_).small_is_signed;
        return is_signed ? *value >= -0x4000 && *value < 0x4000 : *value >= 0 && *value < 0x8000;
    }

    std::optional<int64_t> take_control() {
        for (const C82MpControl& control : c82_mp_controls) {
            if (!rest_.starts_with(control.name)) continue;
            rest_.remove_prefix(std::string_view(control.name).size());
            return control.first + (control.count > 1 ? take_number().value_or(0) : 0);
        }
        return std::nullopt;
    }

    std::optional<int64_t> take_number() {
        std::string_view digits = rest_;
        const bool negative = digits.starts_with('-');
        if (negative) digits.remove_prefix(1);
        const bool is_hex = digits.starts_with("0x");
        if (is_hex) digits.remove_prefix(2);
        int64_t value = 0;
        const auto [end, error] =
            std::from_chars(digits.data(), digits.data() + digits.size(), value, is_hex ? 16 : 10);
        if (error != std::errc()) return std::nullopt;
        rest_.remove_prefix(static_cast<size_t>(end - rest_.data()));
        return negative ? -value : value;
    }

    std::string_view rest_;
    uint32_t address_;
    c82_mp::Form form_;
    uint32_t word_, next_ = 0;
};

}  // namespace ivra
