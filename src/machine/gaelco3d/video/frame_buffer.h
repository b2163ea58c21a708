// The board's picture in memory. A pixel contains the address of a texel instead of a colour.
#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "machine/gaelco3d/video/polygons.h"

namespace ivra::gaelco3d {

// A pixel's word:
//
//     bits 0 to 24   the texel's address
//     bits 25 to 31  the palette's bank
//     bits 32 to 35  the pixel's x within the texel, in sixteenths
//     bits 36 to 39  the pixel's y within the texel, in sixteenths
constexpr uint64_t pixel_word(uint32_t address, uint8_t bank, uint32_t right, uint32_t below) {
    return address | uint32_t{bank} << 25 | uint64_t{right} << 32 | uint64_t{below} << 36;
}

struct FrameBuffer {
    std::vector<uint64_t> pixels = std::vector<uint64_t>(picture_columns * picture_lines);
    std::vector<uint16_t> depths =
        std::vector<uint16_t>(picture_columns / 2 * picture_lines);  // one per pair of pixels
    std::array<bool, picture_lines> drawn{};  // true: changed since ScanOut last computed the line's colours

    uint64_t* line(int32_t number) { return &pixels[static_cast<size_t>(number * picture_columns)]; }
    const uint64_t* line(int32_t number) const {
        return &pixels[static_cast<size_t>(number * picture_columns)];
    }
    uint16_t* line_depths(int32_t number) {
        return &depths[static_cast<size_t>(number * (picture_columns / 2))];
    }
};

}  // namespace ivra::gaelco3d
