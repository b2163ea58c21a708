// Texture wrapping and filtering for the tests' plain renderers.
#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>

#include "host/render/drawing.h"
#include "host/render/plain/vector.h"

namespace ivra::plain {

inline uint32_t wrapped(int64_t place, int64_t size, Wrap wrap) {
    const auto within = [&](int64_t period) { return (place % period + period) % period; };
    switch (wrap) {
        case Wrap::Repeat: return static_cast<uint32_t>(within(size));
        case Wrap::MirroredRepeat:
            return static_cast<uint32_t>(std::min(within(2 * size), 2 * size - 1 - within(2 * size)));
        default: return static_cast<uint32_t>(std::clamp<int64_t>(place, 0, size - 1));
    }
}

// `x` and `y` are measured in texels. `texel(column, row)` must also accept positions outside the texture.
template <class Texel>
Vec nearest(double x, double y, const Texel& texel) {
    return texel(static_cast<int64_t>(std::floor(x)), static_cast<int64_t>(std::floor(y)));
}
// True if a position is so close to the border between two texels that a graphics card may choose either.
inline bool is_near_border(double x, double y) {
    const auto near = [](double place) { return std::abs(place - std::round(place)) < 1 / 128.0; };
    return near(x) || near(y);
}

template <class Texel>
Vec linear(double x, double y, const Texel& texel) {
    const double left = std::floor(x - 0.5), top = std::floor(y - 0.5);
    const auto column = static_cast<int64_t>(left), row = static_cast<int64_t>(top);
    return mix(mix(texel(column, row), texel(column + 1, row), x - 0.5 - left),
               mix(texel(column, row + 1), texel(column + 1, row + 1), x - 0.5 - left), y - 0.5 - top);
}

}  // namespace ivra::plain
