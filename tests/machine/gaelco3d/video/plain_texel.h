// Simple code for reference pictures. It finds the texel that a polygon shows at a point, and the texel's
// colour.
#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <optional>
#include <utility>
#include <vector>

#include "machine/gaelco3d/video/polygon_words.h"
#include "machine/gaelco3d/video/test_textures.h"

namespace ivra::gaelco3d {

struct PlainTexel {  // u and v are in sixteenths of a texel
    uint16_t u = 0, v = 0;
    uint8_t page = 0, bank = 0;
};
struct PlainSample {
    PlainTexel texel;
    int64_t depth;
    bool in_front;
};

// The board only computes texture coordinates for every second pixel. Each pixel in between gets the mean of
// its two neighbours' coordinates.
inline PlainTexel middle_of(const PlainTexel& left, const PlainTexel& right) {
    return {static_cast<uint16_t>((left.u + right.u) / 2), static_cast<uint16_t>((left.v + right.v) / 2),
            left.page, left.bank};
}

// `x` and `y` are 0 in the middle of the picture. `y` increases upwards.
inline PlainSample plain_sample(const TestPolygon& polygon, float x, float y) {
    const auto whole = [](float value) {
        return std::isnan(value) ? 0 : static_cast<int64_t>(std::clamp(value, -0x1p30F, 0x1p30F));
    };
    const auto value = [x, y](const TestSlope& slope) { return slope.y * y + slope.middle + slope.x * x; };
    const float w = value(polygon.w);
    const int64_t u = whole(std::floor(value(polygon.u) / w * 16));
    const int64_t v = whole(std::floor(value(polygon.v) / w * 16));
    const auto address = static_cast<uint32_t>((polygon.texel + (u >> 4) + (v >> 4) * 4096) & 0x1FFFFFF);
    return {{.u = static_cast<uint16_t>(address % 4096 * 16 + (u & 15)),
             .v = static_cast<uint16_t>(address / 4096 % 1024 * 16 + (v & 15)),
             .page = static_cast<uint8_t>(address >> 22),
             .bank = polygon.bank},
            whole(polygon.z / w),
            w > 0};
}

// The x of the leftmost and the rightmost edge at height `y`. An edge does not include its lower end, unless
// the polygon ends there.
inline std::optional<std::pair<double, double>> plain_span(const TestPolygon& polygon, double y) {
    const auto by_y = [](TestCorner a, TestCorner b) { return a.y < b.y; };
    const int32_t bottom = std::ranges::min(polygon.corners, by_y).y;
    std::optional<std::pair<double, double>> span;
    for (size_t edge = 0; edge < polygon.corners.size(); ++edge) {
        TestCorner upper = polygon.corners[edge];
        TestCorner lower = polygon.corners[(edge + 1) % polygon.corners.size()];
        if (upper.y == lower.y) continue;
        if (upper.y < lower.y) std::swap(upper, lower);
        if (y > upper.y || y < lower.y || (y == lower.y && y != bottom)) continue;
        const double x = upper.x + (upper.y - y) * polygon.step(edge) / 1024;
        span = span ? std::pair(std::min(span->first, x), std::max(span->second, x)) : std::pair(x, x);
    }
    return span;
}

struct PlainColours {
    const TestTextures& textures;
    std::vector<uint16_t> palette = std::vector<uint16_t>(0x8000);

    bool hides(const PlainTexel& texel) const {
        return texel.page % 4 == 0 && textures.hidden[texel.v / 16U * 4096 + texel.u / 16U];
    }

    // 0xAABBGGRR
    uint32_t colour(const PlainTexel& texel) const {
        uint32_t sums[3] = {};
        for (uint32_t right = 0; right < 2; ++right) {
            for (uint32_t below = 0; below < 2; ++below) {
                const uint32_t u = (texel.u / 16 + right) % 4096, v = (texel.v / 16 + below) % 1024;
                const uint32_t row = (texel.page * 1024 + v) % TestTextures::rows;
                const uint16_t entry = palette[texel.bank * 256 + textures.texels[size_t{row} * 4096 + u]];
                const uint32_t weight =
                    (right ? texel.u % 16 : 16 - texel.u % 16) * (below ? texel.v % 16 : 16 - texel.v % 16);
                for (int part = 0; part < 3; ++part) sums[part] += (entry >> (10 - 5 * part) & 31) * weight;
            }
        }
        return 0xFF000000 | sums[0] / 32 | sums[1] / 32 << 8 | sums[2] / 32 << 16;
    }
};

}  // namespace ivra::gaelco3d
