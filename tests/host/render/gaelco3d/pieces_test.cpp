#include "host/render/gaelco3d/pieces.h"

#include <gtest/gtest.h>

#include "machine/gaelco3d/video/polygon_words.h"

namespace ivra::gaelco3d {
namespace {

Scene scene_of(const std::vector<TestPolygon>& polygons) {
    Scene scene;
    PolygonReader reader;
    for (const TestPolygon& polygon : polygons)
        for (const uint32_t word : polygon.words()) reader.write(word, scene.polygons);
    return scene;
}

// A polygon that covers the outermost whole board pixels must fill the picture up to its edges. If the
// picture is 96.3 board pixels wider on each side, for example, a polygon that covers 96 of them must also
// fill the last 0.3.
TEST(Gaelco3dPieces, ReachTheRim) {
    const TestPolygon whole = {}, almost = {.corners = {{-287, 214}, {286, 214}, {286, -215}, {-287, -215}}};
    const TestPolygon wider = {.corners = {{-384, 215}, {383, 215}, {383, -216}, {-384, -216}}};
    const struct {
        TestPolygon polygon;
        PieceShapes shapes;
        float left, right, top, bottom;
    } cases[] = {{whole, {}, 0, 576, 0, 432},
                 {whole, {.whole_pixels = true}, 0, 576, 0, 432},
                 {almost, {}, 1.5, 574.5, 1.5, 430.5},
                 {almost, {.wide_edges = true}, 1, 575, 1, 431},
                 {almost, {.whole_pixels = true}, 1, 575, 1, 431},
                 {whole, {.widen = 107}, 0.5, 575.5, 0, 432},
                 {wider, {.widen = 107}, -96.3F, 672.3F, 0, 432},
                 {wider, {.widen = 110}, -95.5F, 671.5F, 0, 432}};
    for (const auto& c : cases) {
        Scene scene = scene_of({c.polygon});
        scene.has_wide_models = true;
        const Pieces pieces = cut_into_pieces(scene, c.shapes);
        const auto [left, right] = std::ranges::minmax(pieces.vertices, {}, &Vertex::x);
        const auto [top, bottom] = std::ranges::minmax(pieces.vertices, {}, &Vertex::y);
        const size_t number = static_cast<size_t>(&c - cases);
        EXPECT_NEAR(left.x, c.left, 1e-4) << number;
        EXPECT_NEAR(right.x, c.right, 1e-4) << number;
        EXPECT_FLOAT_EQ(top.y, c.top) << number;
        EXPECT_FLOAT_EQ(bottom.y, c.bottom) << number;
    }
}

// In a widened picture, there must be no gap between the black bars and a polygon that fills the board's own
// picture. Old colours would show in the gap.
TEST(Gaelco3dPieces, MeetTheEmptySides) {
    const Scene scene = scene_of({{.w = {0.001F, 0, 1}}});
    for (const PieceShapes shapes :
         {PieceShapes{.widen = 107}, PieceShapes{.widen = 107, .whole_pixels = true},
          PieceShapes{.widen = 107, .wide_edges = true}}) {
        float left_side = -1000, right_side = 1000, left = 1000, right = -1000;
        for (const Vertex& vertex : cut_into_pieces(scene, shapes).vertices) {
            if ((vertex.look & Vertex::empty) == 0) {
                left = std::min(left, vertex.x), right = std::max(right, vertex.x);
            } else if (vertex.x < 288) {
                left_side = std::max(left_side, vertex.x);
            } else {
                right_side = std::min(right_side, vertex.x);
            }
        }
        EXPECT_FLOAT_EQ(left_side, left);
        EXPECT_FLOAT_EQ(right_side, right);
    }
}

TEST(Gaelco3dPieces, AreDrawnTogetherWhereTheyAreDrawnAlike) {
    const TestPolygon hiding_all = {}, solid = {.z = 1}, see_through = {.z = 1, .bank = 0x7F};
    const Scene scene = scene_of({hiding_all, solid, solid, see_through, solid});
    const auto ranges = [&](const PieceShapes& shapes) {
        std::vector<std::array<uint32_t, 4>> all;
        for (const Pieces::Range& range : cut_into_pieces(scene, shapes).ranges)
            all.push_back({range.first, range.count, range.see_through, range.ignores_depth});
        return all;
    };
    using Ranges = std::vector<std::array<uint32_t, 4>>;
    EXPECT_EQ(ranges({.whole_pixels = true}),
              (Ranges{{0, 6, 0, 1}, {6, 12, 0, 0}, {18, 6, 1, 0}, {24, 6, 0, 0}}));
    // The black sides are drawn first.
    EXPECT_EQ(ranges({.widen = 1, .whole_pixels = true})[0], (std::array<uint32_t, 4>{0, 18, 0, 1}));
}

// Polygons whose 32 edges all cross each other would be cut into millions of pieces.
TEST(Gaelco3dPieces, EndWhereAProgramSendsTooMany) {
    std::mt19937 random(1);
    TestPolygon tangle;
    tangle.corners.resize(32);
    std::vector<TestPolygon> polygons;
    for (int i = 0; i < 500; ++i) {
        for (TestCorner& corner : tangle.corners)
            corner = {static_cast<int32_t>(random() % 20'000) - 10'000,
                      static_cast<int32_t>(random() % 432) - 216};
        polygons.push_back(tangle);
    }
    const Pieces pieces = cut_into_pieces(scene_of(polygons), {});
    EXPECT_FALSE(pieces.complete);
    EXPECT_LE(pieces.vertices.size(), Pieces::most_vertices);
    EXPECT_EQ(pieces.ranges.back().first + pieces.ranges.back().count, pieces.vertices.size());
}

}  // namespace
}  // namespace ivra::gaelco3d
