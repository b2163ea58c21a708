// Two banks of texels, and what has changed in them since the last scene.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <vector>

#include "machine/hikaru/gpu/scene.h"

namespace ivra::hikaru {

class TextureMemory {
public:
    // In a bank, texel (x, y) is at offset (y * 2048 + x) * 2.
    explicit TextureMemory(std::array<std::span<uint8_t>, 2> banks) : banks_(banks) { replace_all(); }

    // Writes a value from an SH-4. If `linear` is false, the SH-4 sees the texels in Morton order: the first
    // 4 texels are a square of 2 by 2, the first 16 are a square of 4 by 4, and so on.
    void write(uint32_t bank, uint32_t offset, uint32_t size, uint64_t value, bool linear);
    // Writes a texture from the SH-4s' memory. There, each word of 32 bits has two texels, with the left
    // texel in the upper half. `area` must lie within its bank.
    void write(const TexelArea& area, std::span<const uint8_t> texels);
    void replace_all();  // call this after overwriting the banks

    Texels take_changes();

private:
    static constexpr uint32_t tile = 32;  // the width and height of a tile, in texels
    // A word for each row of tiles, with the leftmost tile in bit 0.
    using Tiles = std::array<uint64_t, TexelArea::bank_height / tile>;
    static_assert(TexelArea::bank_width / tile == 64);

    void store(uint32_t bank, uint32_t offset, uint32_t size, uint64_t value);
    void store_interleaved(uint32_t bank, uint32_t texel, uint16_t value);
    Texels::Copy copy(const TexelArea& area) const;

    std::array<std::span<uint8_t>, 2> banks_;
    std::array<Tiles, 2> changed_{};
    std::array<bool, 2> written_by_program_{};
    std::vector<TexelArea> written_;
};

}  // namespace ivra::hikaru
