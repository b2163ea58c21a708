// The texture chips as the board reads them. Their contents never change, so the host's drawing thread can
// read them at the same time.
//
// A texel's address has 25 bits: the column in bits 0 to 11, the row in bits 12 to 21, and the page in bits
// 22 to 24. Neighbouring texels are only mixed within a page. At the edge of a page, the last column or row
// is mixed with the first.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "base/bytes.h"
#include "base/zeroed_memory.h"

namespace ivra::gaelco3d {

// A texel is the index of a colour in one of the palette's banks.
inline constexpr uint32_t bank_colours = 256, palette_banks = 128,
                          palette_entries = bank_colours * palette_banks;

struct TextureRoms {
    static constexpr uint32_t row_texels = 4096, page_rows = 1024;
    static constexpr uint32_t address_mask = 0x1FFFFFF, page_mask = 0x1C00000;

    // 4 or 8 chips of 4 MB. The mask has a bit for each texel of the first page.
    TextureRoms(std::span<const std::span<const uint8_t>> chips, std::span<const uint8_t> mask_chip);

    ZeroedVector<uint8_t> texels;
    std::vector<uint8_t> transparent;  // a bit for each texel of the first page, lowest bit first
    uint32_t last_texel;               // the highest address; after it, addresses wrap around
    // A texel can only be transparent if these bits of its address are 0.
    uint32_t unmasked;

    uint32_t rows() const { return static_cast<uint32_t>(texels.size() / row_texels); }
    uint8_t texel(uint32_t address) const { return texels[address & last_texel]; }
    bool is_transparent(uint32_t address) const {
        return !(address & unmasked) && bit(transparent[bits(address, 3, 19)], address & 7);
    }
};

}  // namespace ivra::gaelco3d
