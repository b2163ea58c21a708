/*
 * Keeps the texels of two banks and marks which tiles of 32 by 32 texels have changed. Single
 * writes arrive by offset, in linear or Morton order, and whole textures arrive as areas; both
 * kinds set bits in the same tile maps. take_changes turns the marked tiles into rectangles with
 * copies of their texels and clears the marks, so a change is handed out once.
 */
#include "machine/hikaru/gpu/texture_memory.h"

#include <bit>
#include <cstring>

#include "base/bytes.h"
#include "machine/hikaru/memory/memories.h"

namespace ivra::hikaru {

namespace {

// Packs the even-numbered bits of a number together.
uint32_t even_bits(uint32_t value) {
    // Each step halves the gaps between the kept bits. For 0b10101 the values are 0x15, 0x13 and
    // then 0x07, so bits 0, 2 and 4 end up side by side.
    value &= 0x55555555;
    value = (value | value >> 1) & 0x33333333;
    value = (value | value >> 2) & 0x0F0F0F0F;
    value = (value | value >> 4) & 0x00FF00FF;
    return (value | value >> 8) & 0xFFFF;
}

uint64_t bits_from_to(uint32_t first, uint32_t last) {
    // Both ends are included: from 3 to 5 gives 0b111 << 3 = 0x38. Shifting all ones to the right
    // also works for the full 64 bits, where a left shift by 64 would be undefined.
    return ~uint64_t{0} >> (63 - (last - first)) << first;
}

}  // namespace

void TextureMemory::write(uint32_t bank, uint32_t offset, uint32_t size, uint64_t value, bool linear) {
    written_by_program_[bank] = true;
    if (linear) return store(bank, offset, size, value);
    // An interleaved write is split into two texels, which can land on different rows. The low
    // half of the value is the first one.
    if (size != 4) memory_range_error("a write to the texture RAM that is not 32 bits wide", offset, size);
    const uint32_t texel = offset / 2;
    store_interleaved(bank, texel, static_cast<uint16_t>(value));
    store_interleaved(bank, texel + 1, static_cast<uint16_t>(value >> 16));
}

void TextureMemory::store_interleaved(uint32_t bank, uint32_t texel, uint16_t value) {
    // The even bits of the number form x and the odd bits form y, so texel 6 (0b110) is at x = 2,
    // y = 1. Bit 20 becomes bit 10 of x, which puts a second Morton square to the right of the
    // first.
    const uint32_t x = even_bits(texel & 0xFFFFF) | bits(texel, 20, 1) << 10,
                   y = even_bits(bits(texel, 1, 19));
    store(bank, (y * TexelArea::bank_width + x) * 2, 2, swap_bytes(value));
}

void TextureMemory::store(uint32_t bank, uint32_t offset, uint32_t size, uint64_t value) {
    // The sum has 64 bits, so a large offset cannot wrap around and pass the check.
    if (uint64_t{offset} + size > banks_[bank].size())
        memory_range_error("a write past the end of a memory", offset, size);
    std::memcpy(&banks_[bank][offset], &value, size);
    // A write of at most 8 bytes is shorter than a tile, so marking the tiles of its first and
    // last texel covers it, even across a tile border or the end of a row.
    for (const uint32_t texel : {offset / 2, (offset + size - 1) / 2}) {
        const uint32_t x = texel % TexelArea::bank_width, y = texel / TexelArea::bank_width;
        changed_[bank][y / tile] |= uint64_t{1} << x / tile;
    }
}

void TextureMemory::write(const TexelArea& area, std::span<const uint8_t> texels) {
    written_.push_back(area);
    // The area must not be empty, because the last row and column are found by subtracting 1.
    for (uint32_t row = area.y / tile; row <= (area.y + area.height - 1) / tile; ++row)
        changed_[area.bank][row] |= bits_from_to(area.x / tile, (area.x + area.width - 1) / tile);

    const uint8_t* from = texels.data();
    for (uint32_t y = area.y; y < area.y + area.height; ++y, from += area.width * 2) {
        uint8_t* row = &banks_[area.bank][(y * TexelArea::bank_width + area.x) * 2];
        // Swaps the two texels of each word. A single column has one texel per row, and nothing to swap.
        if (area.width == 1) std::memcpy(row, from, 2);
        for (uint32_t pair = 0; pair < area.width / 2; ++pair)
            store_le<uint32_t>(row + pair * 4, std::rotl(load_le<uint32_t>(from + pair * 4), 16));
    }
}

void TextureMemory::replace_all() {
    for (Tiles& bank : changed_) bank.fill(~uint64_t{0});
    written_by_program_ = {true, true};
}

Texels::Copy TextureMemory::copy(const TexelArea& area) const {
    Texels::Copy copy{area, std::vector<uint16_t>(size_t{area.width} * area.height)};
    for (uint32_t y = 0; y < area.height; ++y) {
        const size_t from = (size_t{area.y + y} * TexelArea::bank_width + area.x) * 2;
        std::memcpy(&copy.texels[size_t{y} * area.width], &banks_[area.bank][from], area.width * 2);
    }
    return copy;
}

Texels TextureMemory::take_changes() {
    Texels changes;
    changes.written = std::move(written_);
    written_.clear();
    for (uint32_t bank = 0; bank < banks_.size(); ++bank) {
        if (written_by_program_[bank])
            changes.written.push_back({bank, 0, 0, TexelArea::bank_width, TexelArea::bank_height});
        written_by_program_[bank] = false;

        Tiles& changed = changed_[bank];
        for (uint32_t row = 0; row < changed.size(); ++row) {
            while (changed[row] != 0) {
                // Finds a rectangle of changed tiles. It is as wide as the first group of changed tiles in
                // this row, and grows downwards until it meets an unchanged tile.
                const auto first = static_cast<uint32_t>(std::countr_zero(changed[row]));
                const auto count = static_cast<uint32_t>(std::countr_one(changed[row] >> first));
                // With tiles 0b0110 in row 0, 0b1110 in row 1 and 0b0100 in row 2, the group is
                // 0b0110 and the rectangle ends before row 2. It is 64 by 64 texels at x = 32.
                // Tile 3 of row 1 stays marked and gets a rectangle of its own later.
                const uint64_t side_by_side = bits_from_to(first, first + count - 1);
                uint32_t end = row;
                // The first pass always matches `row` itself and clears its group, so the loop
                // around this one comes to an end.
                for (; end < changed.size() && (changed[end] & side_by_side) == side_by_side; ++end)
                    changed[end] &= ~side_by_side;
                changes.copies.push_back(
                    copy({bank, first * tile, row * tile, count * tile, (end - row) * tile}));
            }
        }
    }
    return changes;
}

}  // namespace ivra::hikaru
