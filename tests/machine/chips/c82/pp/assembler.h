// Turns text into instructions of the C82's parallel processors. c82/pp/disassembler.h explains the notation.
// The "##" before a long number is optional if the number is above 31.
#pragma once

#include <algorithm>
#include <charconv>
#include <cstdint>
#include <optional>
#include <stdexcept>
#include <string>
#include <string_view>
#include <utility>

#include "base/text.h"
#include "machine/chips/c82/pp/disassembler.h"
#include "machine/chips/c82/pp/word.h"

namespace ivra {

// Reads one instruction from left to right. The read functions remove what they recognize from the
// front of rest_ and collect the parts in word_, transfers_ and move_. Only when the whole text is
// read does choose_layout() decide where the transfers go, because that depends on all parts
// together. An object serves for one text, which must outlive it.
class C82PpAssembler {
public:
    // Throws if there is no such instruction.
    static uint64_t assemble(std::string_view text) {
        C82PpAssembler assembler(text);
        if (!assembler.read()) throw std::runtime_error("no instruction: " + std::string(text));
        return c82_pp_put_together(assembler.word_);
    }

private:
    using Word = C82PpWord;
    using Layout = C82PpLayout;

    explicit C82PpAssembler(std::string_view text) : rest_(text) {}

    // The data unit comes first and is required, if only as "nop". The other parts may follow in
    // any order, except that a condition has to stand behind a transfer that uses dba or pba. Text
    // left over at the end makes the instruction invalid.
    bool read() {
        if (!read_data_unit()) return false;
        while (take(" || ")) {
            if (!read_condition() && !read_move() && !read_transfer()) return false;
        }
        return rest_.empty() && choose_layout();
    }

    // --- The data unit

    bool read_data_unit() {
        word_.unit = Word::Unit::Alu;
        // These three are the same operation and differ only in source 2. The remaining fields
        // keep their defaults.
        for (const auto& [name, source2] : {std::pair{"nop", 0u}, {"ei", 2u}, {"di", 3u}}) {
            if (!take(name)) continue;
            word_.sums = true;
            word_.source2 = source2;
            return true;
        }
        if (take("mul")) return read_multiplication();
        // Jumps and calls are written like "set": they load a long number into a register, here
        // one of two codes for the program counter.
        if (take("jump ")) return read_long(c82_pp::ipa_code);
        if (take("call ")) return read_long(c82_pp::pc_code);
        if (take("set ")) {
            const auto destination = take_register();
            return destination && take(", ") && read_long(*destination);
        }
        return read_operation() && take(" ") && read_registers({&word_.destination, &word_.source1}) &&
               take(", ") && read_source2();
    }

    bool read_operation() {
        for (const C82PpOperationName& row : c82_pp_operation_names) {
            if (!take(std::string(row.name) + " ")) continue;
            // The space was part of the comparison so that a name doesn't match the beginning of a
            // longer one. It is given back here because the caller expects it.
            rest_ = {rest_.data() - 1, rest_.size() + 1};
            word_.operation = row.operation;
            word_.sums = row.sums;
            word_.function = row.function;
            return true;
        }
        word_.sums = take("sum");
        if (!word_.sums && !take("bool")) return false;
        // A missing number becomes 8, which the next line refuses.
        word_.operation = static_cast<uint8_t>(take_number().value_or(8));
        if (word_.operation > 7 || !take(".")) return false;
        // The function is decimal after "sum" and hexadecimal after "bool", unless it begins with
        // 0x.
        const auto function = take_number(word_.sums ? 10 : 16);
        if (!function) return false;
        word_.function = static_cast<uint8_t>(*function);
        if (!word_.sums) return true;
        const uint32_t variant = take(".") ? take_number().value_or(0) : 0;
        word_.function = 0;
        // Interleaves the two numbers: bit n of the function goes to bit 2n, and bit n of the
        // variant to bit 2n + 1. "sum0.5.2" gives 0x11 | 0x08 = 0x19.
        for (unsigned n = 0; n < 4; ++n)
            word_.function |= (*function >> n & 1) << 2 * n | (variant >> n & 1) << (2 * n + 1);
        return true;
    }

    bool read_multiplication() {
        const auto operation = take_number();
        uint8_t product, factor1, factor2, source2;
        if (!operation || !take(" ") ||
            !read_registers({&product, &factor1, &factor2, &word_.destination, &word_.source1, &source2}))
            return false;
        word_.unit = Word::Unit::Multiply;
        word_.operation = static_cast<uint8_t>(*operation);
        // These four fields hold only a register's number within its group, while the destination
        // and source 1 keep their full codes.
        word_.product = product & 7;
        word_.factor1 = factor1 & 7;
        word_.factor2 = factor2 & 7;
        word_.source2 = source2 & 7;
        return true;
    }

    bool read_long(uint8_t destination) {
        word_.destination = destination;
        word_.operation = 1;
        word_.function = c82_pp_gives_number;
        // The number is long even if it is below 32, unlike in read_source2().
        word_.source2_is = Word::Source2::Long;
        return read_number(word_.source2);
    }

    bool read_source2() {
        if (const auto source2 = take_register()) {
            word_.source2_is = Word::Source2::Register;
            word_.source2 = *source2 & 7;
            return *source2 >= c82_pp::d0 && *source2 < c82_pp::general_count;
        }
        const bool is_long = take("##");
        if (!read_number(word_.source2)) return false;
        // 31 is still short, while 32 and "##5" are long.
        if (is_long || word_.source2 > 31) word_.source2_is = Word::Source2::Long;
        return true;
    }

    // --- Transfers, moves and conditions

    bool read_transfer() {
        Word::Transfer t{.data = 0, .base = 0};
        if (take("lea") || take("lds")) t.sign_or_address = true;
        // Both words set the same flag, so the last letter taken tells them apart: "lds" loads,
        // "lea" does not. They are tried first because "ld" is also the beginning of "lds".
        t.load = t.sign_or_address ? rest_.data()[-1] == 's' : take("ld");
        if (!t.sign_or_address && !t.load && !take("st")) return false;
        const auto size = take_size();
        if (!size || !take(" ") || !read_registers({&t.data}) || !take(", [")) return false;
        t.size = *size;
        // For dba and pba, the next step searches the unread text for a condition, which is why
        // the condition has to come after them.
        t.place = take("dba") ? 2 : take("pba") ? 3 : 0;
        // dba and pba work in either address unit. Only the lower unit (a8 to a15) can make a transfer
        // conditional.
        if (t.place != 0) t.base = rest_.find(" || if ") == rest_.npos ? 7 : 15;
        if (t.place == 0 && !read_registers({&t.base})) return false;

        // The mode is a set of bits: 1 subtracts, 2 means that the offset is a number, 4 stands
        // for a bracket closed right after the base, and 8 for an offset inside the brackets. A
        // "!" adds 4 to the latter. So "[a8] + 4" is 6 and "[a8 - 4]!" is 15.
        const bool later = take("]");
        t.mode = later ? 4 : 8;
        if (take(" - "))
            t.mode |= 1;
        else if (!take(" + "))
            return false;
        // Bit 3 of a code tells the address unit, and base and index must be in the same one. With
        // dba or pba, an index of the lower unit turns base 7 into 15, but a base that is already
        // 15 refuses an index of the upper unit.
        if (const auto index = take_register()) {
            t.offset = *index & 7;
            if (*index < c82_pp::x0 || *index >= c82_pp::d0) return false;
            if (t.place != 0) t.base |= *index & 8;
            if ((*index & 8) != (t.base & 8)) return false;
        } else {
            t.mode |= 2;
            const auto offset = take_number();
            // This is only the limit of the field. Whether a layout has room for the offset is
            // found out in choose_layout().
            if (!offset || *offset > 0xFFFF) return false;
            t.offset = static_cast<uint16_t>(*offset);
        }
        t.scaled = take(" *");
        if (!later && !take("]")) return false;
        if (!later && take("!")) t.mode |= 4;
        if (transfer_count_ == 2) return false;
        transfers_[transfer_count_++] = t;
        return true;
    }

    bool read_move() {
        Word::Move& m = word_.move;
        if (take("mv ")) {
            move_ = Layout::Move;
            return read_registers({&m.to, &m.from});
        }
        m.repeat = take("rep");
        // "exts" has to be tried before "ext", which would leave the "s" in front of the size.
        m.sign = !m.repeat && take("exts");
        if (!m.repeat && !m.sign && !take("ext")) return false;
        const auto size = take_size();
        if (!size || !take(" ") || !read_registers({&m.to, &m.from})) return false;
        move_ = Layout::PartMove;
        m.size = *size;
        if (!m.repeat) m.item = take(", ") ? take_number().value_or(0) & 3 : 0;
        return m.from >= c82_pp::d0;
    }

    bool read_condition() {
        if (!take("if ")) return false;
        size_t longest = 0;
        for (uint8_t code = 0; code < c82_pp_conditions.size(); ++code) {
            const std::string_view name = c82_pp_conditions[code];
            // Takes the longest name that fits, since one name may be the beginning of another. If
            // none fits, `longest` stays 0 and the condition is refused.
            if (!rest_.starts_with(name) || name.size() <= longest) continue;
            longest = name.size();
            word_.condition = code;
        }
        rest_.remove_prefix(longest);
        if (take(":")) {
            // The letters are optional but have a fixed order, here and after the slash: "/nz"
            // keeps flags 8 | 1 = 9, whereas "/zn" leaves an "n" that makes read() fail.
            word_.condition_for_source = take("s");
            word_.condition_for_result = take("r");
            word_.condition_for_transfer = take("t");
        }
        if (take("/")) {
            for (const auto& [name, flag] : {std::pair{"n", 8}, {"c", 4}, {"v", 2}, {"z", 1}})
                word_.kept_flags |= take(name) ? flag : 0;
        }
        return longest != 0;
    }

    // --- The layout

    // Chooses the first layout that has room for all parts of the instruction.
    bool choose_layout() {
        for (uint8_t n = 0; n < c82_pp_layouts.size(); ++n) {
            const Layout& layout = c82_pp_layouts[n];
            // A layout with Banks also serves for an instruction without a move.
            if ((layout.rest == Layout::Banks ? Layout::Nothing : layout.rest) != move_) continue;
            Word attempt = word_;
            attempt.layout = word_.has_long_number() ? 0 : n;
            unsigned used = 0;
            // The first transfer in the text goes to the upper unit if the layout has one there.
            // If the layout has more places than there are transfers, an empty one is taken, and
            // the comparison of `used` below rejects the layout.
            if (layout.upper != Layout::None) attempt.upper = with_offset(transfers_[used++], layout.upper);
            if (layout.lower != Layout::None) attempt.lower = with_offset(transfers_[used++], layout.lower);
            // Encoding and decoding again shows whether everything fits: a field that is too
            // narrow or absent in this layout comes back changed, and the next layout is tried.
            if (used != transfer_count_ || c82_pp_take_apart(c82_pp_put_together(attempt)) != attempt)
                continue;
            word_ = attempt;
            return true;
        }
        return false;
    }

    // Byte transfers never scale their offset. Their scale bit holds the highest bit of the offset instead.
    static Word::Transfer with_offset(Word::Transfer t, Layout::Offset offset) {
        if (!t.has_number() || t.size != 0) return t;
        // With a short offset, 9 becomes offset 1 with the scale bit set, and 5 stays as it is. An
        // offset of 16 keeps a bit that is too high for this form.
        const unsigned width = offset == Layout::Long ? 15 : 3;
        t.scaled = t.offset >> width & 1;
        t.offset ^= static_cast<uint16_t>(t.scaled << width);
        return t;
    }

    // --- Pieces of text

    bool take(std::string_view text) {
        if (!rest_.starts_with(text)) return false;
        rest_.remove_prefix(text.size());
        return true;
    }

    std::optional<uint8_t> take_size() {
        // The sizes are 0 for bytes, 1 for halfwords and 2 for words. with_offset() relies on
        // bytes being 0.
        for (uint8_t size = 0; size < 3; ++size) {
            if (take(std::string{'.', "bhw"[size]})) return size;
        }
        return std::nullopt;
    }

    std::optional<uint8_t> take_register() {
        // Compares the whole word, so that a short name is not found at the start of a longer one.
        // Without a match, nothing is removed, and the caller can still try to read a number.
        const size_t length =
            std::min(rest_.find_first_not_of("abcdefghijklmnopqrstuvwxyz0123456789"), rest_.size());
        for (uint8_t code = 0; code < 128; ++code) {
            if (c82_pp_register_name(code) != rest_.substr(0, length)) continue;
            rest_.remove_prefix(length);
            return code;
        }
        return std::nullopt;
    }
    // Expects ", " between the registers. If it fails, the codes before the failure have already
    // been written.
    bool read_registers(std::initializer_list<uint8_t*> codes) {
        bool first = true;
        for (uint8_t* const code : codes) {
            if (!std::exchange(first, false) && !take(", ")) return false;
            const auto taken = take_register();
            if (!taken) return false;
            *code = *taken;
        }
        return true;
    }

    std::optional<uint32_t> take_number(int base = 10) {
        if (take("0x")) base = 16;
        uint32_t value = 0;
        // from_chars() knows no "0x", so the prefix is removed above. Signs and values beyond 32
        // bits are refused.
        const auto [end, error] = std::from_chars(rest_.data(), rest_.data() + rest_.size(), value, base);
        if (error != std::errc()) return std::nullopt;
        rest_.remove_prefix(static_cast<size_t>(end - rest_.data()));
        return value;
    }
    bool read_number(uint32_t& value) {
        const auto taken = take_number();
        value = taken.value_or(0);
        return taken.has_value();
    }

    std::string_view rest_;
    Word word_;
    // In the order of the text. Their units are settled in choose_layout().
    std::array<Word::Transfer, 2> transfers_{};
    unsigned transfer_count_ = 0;
    Layout::Rest move_ = Layout::Nothing;
};

}  // namespace ivra
