// The contents of a game's ROM chips, prepared for the parts of the board that read them. If a chip's
// contents are too short, the missing bytes read as 0.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "base/zeroed_memory.h"
#include "library/game.h"

namespace ivra::gaelco3d {

struct RomImages {
    static constexpr size_t program_bytes = 2 << 20, geometry_words = 4 << 20;
    static constexpr size_t texture_chip_bytes = 4 << 20, texture_mask_bytes = 512 << 10;

    explicit RomImages(const Game& game);  // the game must outlive the images

    // Widescreen patches change these two.
    ZeroedVector<uint8_t> program;         // in big-endian order
    ZeroedVector<uint32_t> geometry_data;  // appears at 0x400000 in the TMS32031's memory map

    std::span<const uint8_t> geometry_boot, sound, kick_program;
    std::vector<std::span<const uint8_t>> textures;  // 4 or 8 chips, none longer than texture_chip_bytes
    std::span<const uint8_t> texture_mask;           // no longer than texture_mask_bytes
};

}  // namespace ivra::gaelco3d
