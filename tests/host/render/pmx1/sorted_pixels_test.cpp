/*
 * Checks that the area and fragment counts SortedPixels gives for triangles are large enough, yet
 * not much too large. The fixture makes random triangles and finds the pixels they cover with
 * plain::Polygon, and the first test compares the two. The second test covers a corner that has no
 * position.
 */
#include "host/render/pmx1/sorted_pixels.h"

#include <gtest/gtest.h>

#include <limits>
#include <random>

#include "host/render/plain/polygon.h"

namespace ivra::pmx1 {
namespace {

constexpr PictureSettings sizes[] = {{.scale = 1}, {.scale = 2, .widen = 40}};

class SortedPixelsTest : public testing::Test {
protected:
    Vertex corner(float size) {
        const auto part = [&] { return static_cast<float>(random() % 4096) / 4096 - 0.5f; };
        return {.x = middle_x + size * part(), .y = middle_y + size * part()};
    }
    // The middle ranges from -80 to 719 across and from -60 to 539 up, so some triangles stick out
    // of the 640 by 480 screen or miss it. About one in eight is large.
    void next_triangle() {
        middle_x = static_cast<float>(random() % 800) - 80;
        middle_y = static_cast<float>(random() % 600) - 60;
        const float size = random() % 8 ? 12 : 150;
        for (Vertex& vertex : corners) vertex = corner(size);
    }
    // Calls `visit` for each pixel that the triangle covers in a picture of this size.
    template <class Visit>
    void visit_pixels(const PictureSettings& size, bool native_2d, const Visit& visit) {
        // A native 2D triangle is rasterized at the chip's resolution, and each covered pixel then
        // stands for a square. At scale 2, `grid` is 1 and `pixel` is 2, so one covered pixel
        // gives four visits. Otherwise `grid` is 2 and `pixel` is 1.
        const uint32_t grid = native_2d ? 1 : size.scale, pixel = size.scale / grid;
        std::vector<plain::Polygon::Corner> places;
        // Corners are in 1/256 pixel, and rows count downwards while the game's y counts upwards:
        // y = 470 becomes row 10, or 2560 at grid 1.
        for (const Vertex& vertex : corners)
            places.push_back({std::llround((double{vertex.x} + size.widen) * grid * 256),
                              std::llround((480 - double{vertex.y}) * grid * 256)});
        const Area all = {0, 0, static_cast<int32_t>(size.width() / pixel),
                          static_cast<int32_t>(size.height() / pixel)};
        plain::Polygon(places).visit_pixels(all, [&](const plain::Polygon::Pixel& at) {
            if (!at.covered) return;
            for (uint32_t i = 0; i < pixel * pixel; ++i)
                visit(static_cast<int32_t>(at.x * pixel + i % pixel),
                      static_cast<int32_t>(at.y * pixel + i / pixel));
        });
    }

    std::mt19937 random{1};
    float middle_x = 0, middle_y = 0;
    std::array<Vertex, 3> corners;
};

TEST_F(SortedPixelsTest, NoFragmentIsForgotten) {
    uint64_t counted = 0, expected = 0;
    for (int round = 0; round < 2000; ++round) {
        next_triangle();
        const PictureSettings& size = sizes[round % 2];
        // With the size chosen by `round % 2`, four rounds in a row go through all pairs of size
        // and drawing mode.
        const Batch batch = {.vertex_count = 3, .is_native_2d = round / 2 % 2 != 0};
        const SortedPixels pixels(corners, {&batch, 1}, size);
        const auto half = static_cast<int32_t>(size.height() / 2);
        const Area lower = {0, 0, static_cast<int32_t>(size.width()), half};
        uint32_t all = 0, in_lower = 0;
        Area touched;
        visit_pixels(size, batch.is_native_2d, [&](int32_t x, int32_t y) {
            ++all;
            in_lower += y < half;
            touched = area_around(touched, {x, y, 1, 1});
        });
        if (all == 0) continue;
        // The common area equals `touched` only if the area contains every covered pixel.
        ASSERT_EQ(common_area(pixels.area(), touched), touched) << "round " << round;
        ASSERT_GE(pixels.most_fragments(pixels.area()), all) << "round " << round;
        ASSERT_GE(pixels.most_fragments(lower), in_lower) << "round " << round;
        counted += all;
        expected += pixels.most_fragments(pixels.area());
    }
    // The limit applies to the sums, so a single triangle may exceed it.
    EXPECT_LT(expected, counted * 3 / 2) << "room that nobody needs";
}

TEST_F(SortedPixelsTest, WhatHasNoPlaceMayBeAnywhere) {
    corners = {};
    corners[1].x = std::numeric_limits<float>::quiet_NaN();
    const Batch batch = {.vertex_count = 3};
    const SortedPixels pixels(corners, {&batch, 1}, {.scale = 2});
    EXPECT_EQ(pixels.area(), (Area{0, 0, 1280, 960}));
    EXPECT_EQ(pixels.most_fragments(pixels.area()), 1280u * 960);
}

}  // namespace
}  // namespace ivra::pmx1
