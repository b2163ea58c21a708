/*
 * Checks the arithmetic that places a 4:3 or widened picture, its bezel and its border in a
 * window, without a graphics card. Tables of worked examples fix exact results, including how
 * fractions are rounded. Sweeps over window sizes and random holes then check rules that must hold
 * for other sizes too.
 */
#include "host/render/placement.h"

#include <gtest/gtest.h>

#include <ostream>
#include <random>

namespace ivra {

// GoogleTest finds this through the namespace of Area, so it can't move into the unnamed namespace
// below.
static void PrintTo(const Area& area, std::ostream* out) {
    *out << area.x << ' ' << area.y << ' ' << area.width << ' ' << area.height;
}

namespace {

TEST(Placement, OfThePicture) {
    const BezelHole hole = {0.125, 0, 0.75, 1, 1920, 1080};
    // With `widen` = 108 the picture is 856 by 480 units, so a width of 1920 gives a height of
    // 1076.6, cut to 1076, and (1080 - 1076) / 2 = 2 rows stay free above it.
    const struct {
        WindowSize window;
        Placement placement;
        Area picture;
    } cases[] = {
        {{640, 480}, {}, {0, 0, 640, 480}},
        {{1920, 1080}, {}, {240, 0, 1440, 1080}},
        {{800, 1000}, {}, {0, 200, 800, 600}},
        {{1920, 1080}, {.widen = 108, .bezel = {}}, {0, 2, 1920, 1076}},
        {{1920, 1200}, {.widen = 108, .bezel = {}}, {0, 62, 1920, 1076}},
        {{1920, 1080}, {.widen = 0, .bezel = hole}, {240, 0, 1440, 1080}},
        {{3840, 1080}, {.widen = 0, .bezel = hole}, {1200, 0, 1440, 1080}},
        // An off-centre hole that is twice as wide as it is high.
        {{1600, 900}, {.widen = 0, .bezel = {{0.5, 0.25, 0.5, 0.5, 1600, 800}}}, {933, 250, 533, 400}},
        // There is no room for a bezel in a 4:3 window, or next to a widened picture.
        {{1024, 768}, {.widen = 0, .bezel = hole}, {0, 0, 1024, 768}},
        {{1920, 1080}, {.widen = 108, .bezel = hole}, {0, 2, 1920, 1076}},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(picture_area(c.window, c.placement), c.picture)
            << c.window.width << " by " << c.window.height;
    }
}

TEST(Placement, BezelLiesWhereItsHoleIs) {
    const BezelHole whole = {0, 0, 1, 1, 800, 600};
    // The hole is the whole bezel, so both areas must be equal. Changing the width by one at a
    // time makes the free space odd and even in turn, which shows any difference in rounding.
    for (uint32_t width = 700; width < 760; ++width) {
        const WindowSize window = {width, 481};
        EXPECT_EQ(bezel_area(window, whole), picture_area(window, {.widen = 0, .bezel = whole})) << width;
    }
    const BezelHole flat = {0.25, 0, 0.5, 1, 1600, 600};
    for (uint32_t height = 400; height < 600; ++height) {
        const WindowSize window = {1000, height};
        // Only y can be compared, because the bezel is twice as wide as its hole.
        EXPECT_EQ(bezel_area(window, flat).y, picture_area(window, {.widen = 0, .bezel = flat}).y) << height;
    }
}

TEST(Placement, StaysInTheWindow) {
    std::mt19937 random(1);
    const auto part = [&] { return std::uniform_real_distribution(0.0, 1.0)(random); };
    const auto length = [&] { return std::uniform_int_distribution(1U, 4000U)(random); };
    for (int i = 0; i < 100'000; ++i) {
        const WindowSize window = {length(), length()};
        BezelHole hole = {part(), part(), 0, 0, double(length()), double(length())};
        // Every second hole reaches exactly to the bezel's right edge, where rounding up would
        // leave the window. The divisors 2, 3 and 5 share no factor, so all combinations occur.
        hole.width = i % 2 ? 1 - hole.left : part() * (1 - hole.left);
        hole.height = i % 3 ? 1 - hole.top : part() * (1 - hole.top);
        const Area area = picture_area(window, {.widen = i % 5 ? 0U : 108U, .bezel = hole});
        ASSERT_TRUE(area.x >= 0 && area.y >= 0 && area.width >= 0 && area.height >= 0);
        ASSERT_LE(area.x + area.width, int(window.width));
        ASSERT_LE(area.y + area.height, int(window.height));
    }
}

TEST(Placement, WidensAPictureToTheDisplay) {
    EXPECT_EQ(widening(640, 16.0 / 9), 108U);
    // The result counts in 640ths of the picture's width: 105 * 512 / 640 is exactly 84 texture
    // columns.
    EXPECT_EQ(widening(512, 16.0 / 9), 105U);
    EXPECT_EQ(widening(640, 4.0 / 3), 0U);
    // 1280 by 1024 is narrower than 4:3, which must give 0 and not wrap below zero.
    EXPECT_EQ(widening(640, 1280.0 / 1024), 0U);
    EXPECT_EQ(widening(0, 16.0 / 9), 0U);
}

TEST(Placement, OfABordersBars) {
    const std::vector<Area> whole = {{10, 20, 100, 5}, {10, 95, 100, 5}, {10, 25, 5, 70}, {105, 25, 5, 70}};
    EXPECT_EQ(border_bars({10, 20, 100, 80}, 5), whole);
    // A height of 8 limits the bars to 4, which leaves no height for side bars. A height of 1
    // leaves no bars, as half of it is cut to 0.
    const std::vector<Area> cut = {{0, 0, 100, 4}, {0, 4, 100, 4}};
    EXPECT_EQ(border_bars({0, 0, 100, 8}, 30), cut);
    EXPECT_TRUE(border_bars({0, 0, 100, 1}, 30).empty());
}

}  // namespace
}  // namespace ivra
