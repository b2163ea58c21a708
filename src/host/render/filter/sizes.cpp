#include "host/render/filter/sizes.h"

#include <bit>

namespace ivra {

namespace {

// The most memory that a filter's pictures may take together. A float picture for a 4K display takes 256 MiB.
constexpr uint64_t most_bytes = uint64_t{2} << 30;

float scaled(const FilterScale& scale, float source, uint32_t viewport) {
    switch (scale.type) {
        case FilterScaleType::Source: return scale.factor * source;
        case FilterScaleType::Viewport: return scale.factor * static_cast<float>(viewport);
        case FilterScaleType::Absolute: return scale.factor;
    }
    return 0;
}

// Returns the width or height of a texture that holds `pixels` pixels, rounded up to a power of two. Empty if
// there is less than one pixel, or if the texture would be too large for the card.
std::optional<uint32_t> texture_side(float pixels, uint32_t largest) {
    if (!(pixels >= 1 && pixels <= static_cast<float>(largest))) return {};
    const uint32_t side = std::bit_ceil(static_cast<uint32_t>(pixels));
    return side <= largest ? std::optional(side) : std::nullopt;
}

}  // namespace

std::optional<std::vector<FilterPictureSize>> filter_picture_sizes(const std::vector<FilterPass>& passes,
                                                                   uint32_t base_width,
                                                                   const WindowSize& viewport,
                                                                   uint32_t largest_texture) {
    std::vector<FilterPictureSize> sizes;
    uint64_t bytes = 0;
    const auto add = [&](float width, float height, uint32_t texel_bytes) {
        const auto across = texture_side(width, largest_texture),
                   down = texture_side(height, largest_texture);
        if (!across || !down) return false;
        sizes.push_back({width, height, *across, *down});
        bytes += uint64_t{*across} * *down * texel_bytes;
        return bytes <= most_bytes;
    };
    if (!add(static_cast<float>(base_width), filter_base_height, 4)) return {};
    for (size_t i = 0; i + 1 < passes.size(); ++i) {
        const float width = scaled(passes[i].x, sizes[i].width, viewport.width);
        const float height = scaled(passes[i].y, sizes[i].height, viewport.height);
        if (!add(width, height, passes[i].float_framebuffer ? 16 : 4)) return {};
    }
    return sizes;
}

}  // namespace ivra
