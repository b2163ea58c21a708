#include "machine/gaelco3d/video/texture_roms.h"

#include <algorithm>

namespace ivra::gaelco3d {

namespace {

constexpr size_t chip_bytes = 4 << 20, half_row = TextureRoms::row_texels / 2;
constexpr size_t maskable_texels = size_t{TextureRoms::row_texels} * TextureRoms::page_rows;

// Four groups of chips share the texels. Each group holds every second texel of every second row, starting at
// one of these positions.
struct Place {
    uint8_t row, column;
};
constexpr Place quarter_places[] = {{0, 1}, {1, 1}, {0, 0}, {1, 0}};

ZeroedVector<uint8_t> texels_of(std::span<const std::span<const uint8_t>> chips) {
    ZeroedVector<uint8_t> texels(chips.size() * chip_bytes);
    const size_t quarter_bytes = texels.size() / std::size(quarter_places);
    for (size_t chip = 0; chip < chips.size(); ++chip) {
        const std::span<const uint8_t> bytes = chips[chip].first(std::min(chips[chip].size(), chip_bytes));
        const Place place = quarter_places[chip * chip_bytes / quarter_bytes];
        const size_t in_quarter = chip * chip_bytes % quarter_bytes;
        for (size_t i = 0; i < bytes.size(); ++i) {
            const size_t pair = (in_quarter + i) / half_row, column = (in_quarter + i) % half_row;
            texels[(2 * pair + place.row) * TextureRoms::row_texels + 2 * column + place.column] = bytes[i];
        }
    }
    return texels;
}

// The mask chip has one bit per texel. It contains the first quarter of every row, then the second quarter of
// every row, and so on. This function joins the quarters.
std::vector<uint8_t> transparent_of(std::span<const uint8_t> chip) {
    constexpr size_t bytes = maskable_texels / 8, quarter_row = 128, row = 4 * quarter_row;
    std::vector<uint8_t> transparent(bytes);
    for (size_t i = 0; i < bytes; ++i) {
        const size_t quarter = i % row / quarter_row;
        const size_t from = quarter * bytes / 4 + i / row * quarter_row + i % quarter_row;
        if (from < chip.size()) transparent[i] = chip[from];
    }
    return transparent;
}

}  // namespace

TextureRoms::TextureRoms(std::span<const std::span<const uint8_t>> chips, std::span<const uint8_t> mask_chip)
    : texels(texels_of(chips)),
      transparent(transparent_of(mask_chip)),
      last_texel(static_cast<uint32_t>(texels.size()) - 1),
      unmasked(chips.size() <= 4 ? 0xC00000 : page_mask) {}

}  // namespace ivra::gaelco3d
