// A picture that was drawn without a graphics card. Tests compare it with a graphics card's picture.
#pragma once

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <vector>

#include "host/render/plain/vector.h"

namespace ivra {

struct PlainPicture {
    uint32_t width = 0, height = 0;
    std::vector<plain::Pixel> pixels;  // bottom row first
    // Marks pixels that depend on rounding: at the edges of polygons and texels, and where polygons cut
    // through each other.
    std::vector<uint8_t> doubtful;
};

// Compares `drawn`, which comes from Drawing::read_picture(), with the expected picture. Colour channels may
// differ by `tolerance`. Up to `most_different` pixels may differ by more. Pixels that are marked in
// `doubtful` may have any colour.
inline void expect_same(const std::vector<uint8_t>& drawn, const PlainPicture& plain, int tolerance,
                        size_t most_different = 0) {
    ASSERT_EQ(drawn.size(), 4 * plain.pixels.size());
    const auto part = [&](size_t pixel, size_t number) { return int{drawn[4 * pixel + number]}; };
    size_t doubtful = 0, different = 0, first = 0;
    for (size_t i = 0; i < plain.pixels.size(); ++i) {
        doubtful += plain.doubtful[i];
        int most = 0;
        for (size_t n = 0; n < 4; ++n) most = std::max(most, std::abs(part(i, n) - plain.pixels[i][n]));
        if (plain.doubtful[i] || most <= tolerance) continue;
        if (different++ == 0) first = i;
    }
    const std::vector first_drawn = {part(first, 0), part(first, 1), part(first, 2), part(first, 3)};
    EXPECT_LE(different, most_different)
        << "the first, " << first % plain.width << " from the left and " << first / plain.width
        << " from the bottom, is " << testing::PrintToString(first_drawn) << " in place of "
        << testing::PrintToString(plain.pixels[first]);
    EXPECT_LT(doubtful, plain.pixels.size() / 20);
}

}  // namespace ivra
