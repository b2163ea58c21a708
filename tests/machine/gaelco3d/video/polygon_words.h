// Polygons for tests. words() converts them into the words that the TMS32031 sends.
#pragma once

#include <cstdint>
#include <random>
#include <vector>

#include "machine/chips/tms32031/float_format.h"

namespace ivra::gaelco3d {

struct TestSlope {
    float x, y, middle;
};
struct TestCorner {
    int32_t x, y;
};

struct TestPolygon {
    TestSlope u{1, 0, 0}, v{0, -1, 0}, w{0, 0, 1};  // by default, one texel per pixel
    float z = -30000;                               // by default, covers everything drawn earlier
    uint8_t bank = 0;
    uint32_t texel = 0;
    std::vector<TestCorner> corners{{-288, 215}, {287, 215}, {287, -216}, {-288, -216}};

    // How much an edge's x changes from each line to the line below, in 1,024ths of a pixel. Edge 0 runs from
    // corner 0 to corner 1, and the last edge runs back to corner 0.
    int32_t step(size_t edge) const {
        const TestCorner from = corners[edge], to = corners[(edge + 1) % corners.size()];
        return from.y == to.y ? 0 : (to.x - from.x) * 1024 / (from.y - to.y);
    }

    std::vector<uint32_t> words() const {
        std::vector<uint32_t> words;
        for (const float term : {z, v.y, v.x, w.y, w.x, u.y, u.x, v.middle, w.middle, u.middle})
            words.push_back(ieee_to_tms(term));
        words.push_back(bank | 0xABCD00);  // the board ignores the other bits
        words.push_back(texel);
        words.push_back(corner_word(corners[0]));
        for (size_t edge = 0; edge < corners.size(); ++edge) {
            const bool last = edge + 1 == corners.size();
            words.push_back(corner_word(corners[last ? 0 : edge + 1]) ^ (last ? 0x8000 : 0));
            words.push_back(static_cast<uint32_t>(step(edge)) << 7 | 0x55);
        }
        return words;
    }

private:
    static uint32_t corner_word(TestCorner corner) {
        return static_cast<uint32_t>(corner.x) << 16 | (static_cast<uint32_t>(corner.y) & 0xFFFF);
    }
};

// A polygon with 3 to 6 corners in any order. It may reach beyond the picture, and in most cases has
// perspective.
inline TestPolygon random_polygon(std::mt19937& random) {
    const auto between = [&random](int32_t low, int32_t high) {
        return std::uniform_int_distribution<int32_t>(low, high)(random);
    };
    const auto real = [&random](float low, float high) {
        return std::uniform_real_distribution<float>(low, high)(random);
    };
    TestPolygon polygon;
    if (between(0, 3) != 0) polygon.w = {real(-0.003F, 0.003F), real(-0.003F, 0.003F), real(0.3F, 2)};
    const auto slope = [&] { return TestSlope{real(-2, 2), real(-2, 2), real(0, 4000)}; };
    polygon.u = slope();
    polygon.v = slope();
    polygon.z = between(0, 9) == 0 ? real(-60000, 0) : real(0, 60000);
    polygon.bank = static_cast<uint8_t>(between(0, 5) == 0 ? 0x7F : between(0, 0x7E));
    polygon.texel = random();
    polygon.corners.resize(static_cast<size_t>(between(3, 6)));
    const int32_t size = between(5, 400), x = between(-350, 350), y = between(-270, 270);
    for (TestCorner& corner : polygon.corners) corner = {x + between(-size, size), y + between(-size, size)};
    return polygon;
}

}  // namespace ivra::gaelco3d
