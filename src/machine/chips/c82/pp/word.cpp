/*
 * Takes a 64-bit instruction word apart into its fields and puts it together again. Both
 * directions hand a small visitor to the same visit_word(): a Reader that copies bits out of the
 * word, or a Writer that sets them, so the two agree on each position. The unit, the kind of
 * source 2 and the layout must be known before the visit, because visit_word() chooses the fields
 * by them.
 */
#include "machine/chips/c82/pp/word.h"

#include <algorithm>
#include <concepts>

#include "base/bytes.h"

namespace ivra {

namespace {

using Word = C82PpWord;
using Layout = C82PpLayout;

// Bits that say what a word contains.
constexpr uint64_t upper_there = uint64_t{3} << 37, lower_there = 3 << 15;
// Bits 13 and 14 are also the low bits of the lower transfer's mode. They choose a kind of move
// only while bits 15 and 16 are 0, which means a mode below 4.
constexpr uint64_t long_offset = 1 << 24, with_banks = 1 << 14, with_part = 1 << 13, with_condition = 1 << 2;
constexpr uint64_t transfers = upper_there | lower_there, kinds_of_move = with_banks | with_part;

// The order matters: the fourth row doesn't test for a lower transfer, because the first three
// have taken the words without any. The last row's empty mask matches every word, so a search
// can't fail.
constexpr Layout layouts[] = {
    {transfers | kinds_of_move, 0, Layout::None, Layout::None, Layout::Move, true},
    {transfers | kinds_of_move, with_part, Layout::None, Layout::None, Layout::PartMove, true},
    {transfers | with_banks, with_banks, Layout::None, Layout::None, Layout::Banks, true},
    {upper_there | with_condition, 0, Layout::None, Layout::Long, Layout::Nothing, false},
    {upper_there | with_condition, with_condition, Layout::None, Layout::Short, Layout::Nothing, true},
    {lower_there | long_offset, long_offset, Layout::Long, Layout::None, Layout::Nothing, false},
    {lower_there | kinds_of_move, 0, Layout::Short, Layout::None, Layout::Move, false},
    {lower_there | kinds_of_move, with_part, Layout::Short, Layout::None, Layout::PartMove, false},
    {lower_there | with_banks, with_banks, Layout::Short, Layout::None, Layout::Banks, false},
    {0, 0, Layout::Short, Layout::Short, Layout::Nothing, false},
};

// Bits that say what the data unit does.
constexpr uint64_t alu = uint64_t{1} << 63, multiply = uint64_t{3} << 61;
constexpr uint64_t source2_is_no_small = uint64_t{1} << 44, source2_is_long = uint64_t{1} << 43;

Word::Source2 source2_of(uint64_t word) {
    // In a small number, bit 43 is the highest of its five bits. It only means Long if bit 44 is
    // set.
    if (!(word & source2_is_no_small)) return Word::Source2::Small;
    return word & source2_is_long ? Word::Source2::Long : Word::Source2::Register;
}

struct Reader {
    uint64_t word;

    template <std::unsigned_integral T>
    void operator()(T& value, unsigned from, unsigned count, unsigned to = 0) {
        const uint64_t mask = (uint64_t{1} << count) - 1;
        // Keeps the other bits of `value`, so that the parts of a split field add up, and a
        // default such as d0 keeps its upper bits when only three are read.
        value = static_cast<T>((value & ~(mask << to)) | (word >> from & mask) << to);
    }
};

struct Writer {
    uint64_t word;

    template <std::unsigned_integral T>
    void operator()(T& value, unsigned to, unsigned count, unsigned from = 0) {
        word |= bits<uint64_t>(value, from, count) << to;
    }
};

}  // namespace

constinit const std::span<const C82PpLayout> c82_pp_layouts{layouts};

C82PpWord c82_pp_take_apart(uint64_t word) {
    Word parts;
    if (word & alu)
        parts.unit = Word::Unit::Alu;
    else if (word >> 61 == multiply >> 61)
        parts.unit = Word::Unit::Multiply;
    else
        return parts;
    if (parts.unit == Word::Unit::Alu) parts.source2_is = source2_of(word);
    if (!parts.has_long_number()) {
        const auto row =
            std::ranges::find_if(layouts, [=](const Layout& l) { return (word & l.mask) == l.bits; });
        parts.layout = static_cast<uint8_t>(row - layouts);
    }
    Reader reader{word};
    c82_pp::visit_word(reader, parts);
    return parts;
}

uint64_t c82_pp_put_together(C82PpWord parts) {
    // 0 has neither unit's bits, so it is taken apart as Illegal again.
    if (parts.unit == Word::Unit::Illegal) return 0;
    Writer writer{parts.unit == Word::Unit::Alu ? alu : multiply};
    if (parts.unit == Word::Unit::Alu && parts.source2_is != Word::Source2::Small) {
        writer.word |= source2_is_no_small;
        if (parts.source2_is == Word::Source2::Long) writer.word |= source2_is_long;
    }
    // Some of these bits, such as with_condition, are in no field that visit_word() writes, and
    // would be lost.
    if (!parts.has_long_number()) writer.word |= layouts[parts.layout].bits;
    c82_pp::visit_word(writer, parts);
    return writer.word;
}

}  // namespace ivra
