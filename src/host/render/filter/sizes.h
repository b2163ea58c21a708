// The sizes of the pictures that a filter's passes read and draw.
#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "host/render/filter/preset.h"
#include "host/render/placement.h"
#include "machine/frame_inputs.h"

namespace ivra {

// Filters read a copy of the game's picture. At any scale, the copy has as many rows as the cabinet's screen.
inline constexpr uint32_t filter_base_height = screen_height;

struct FilterPictureSize {
    float width = 0, height = 0;                     // scaling may give fractions of a pixel
    uint32_t texture_width = 0, texture_height = 0;  // powers of two; the unused part of the texture is black

    bool operator==(const FilterPictureSize&) const = default;
};

// Returns the sizes of all pictures that the passes read. First comes the game's picture. Then comes one
// picture for each pass except the last, which draws into the window. Empty if a picture has no pixels, or if
// the pictures are too large.
std::optional<std::vector<FilterPictureSize>> filter_picture_sizes(const std::vector<FilterPass>& passes,
                                                                   uint32_t base_width,
                                                                   const WindowSize& viewport,
                                                                   uint32_t largest_texture);

}  // namespace ivra
