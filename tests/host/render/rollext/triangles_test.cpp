/*
 * Checks how triangles_of() turns the pieces of a scene into vertices, and into ranges of vertices
 * that are drawn in the same way. The scenes are made by hand from squares and slanted pieces, so
 * that the counts can be worked out. The tests cover the order of the ranges, the splitting into
 * rectangles for whole pixels, and the limits that hold for excessive or invalid input.
 */
#include "host/render/rollext/triangles.h"

#include <gtest/gtest.h>

#include <cmath>

namespace ivra::rollext {
namespace {

Piece square(bool is_flat, bool is_depth_tested = true, uint8_t opacity = 0) {
    Piece piece;
    piece.corners = {{{0, 0}, {20, 0}, {20, 10}, {0, 10}}};
    piece.corner_count = 4;
    piece.q = {is_flat ? 0 : 0.001F, 0, 1};
    piece.is_depth_tested = is_depth_tested;
    piece.opacity = opacity;
    return piece;
}

TEST(RollextTriangles, LatePiecesFollowAllOthersAndPanelsAreLast) {
    Scene scene;
    // The kinds are mixed on purpose, so that the expected order can only come from sorting. Two
    // pieces are tested and have no opacity, two are untested, and four are tested and have an
    // opacity; two of those four are flat.
    scene.pieces = {square(true, true, 3),  square(false, true, 3), square(false),
                    square(true),           square(true, false),    square(true, false, 3),
                    square(false, true, 4), square(true, true, 4)};
    const Triangles triangles = triangles_of(scene, 0, false);
    ASSERT_TRUE(triangles.complete);
    const struct {
        DrawKind kind;
        uint32_t pieces;
    } expected[] = {{DrawKind::DepthTested, 2},
                    {DrawKind::Untested, 1},
                    {DrawKind::UntestedMixed, 1},
                    {DrawKind::Late, 2},
                    {DrawKind::Panel, 2}};
    ASSERT_EQ(triangles.ranges.size(), std::size(expected));
    uint32_t first = 0;
    for (size_t i = 0; i < std::size(expected); ++i) {
        EXPECT_EQ(triangles.ranges[i].kind, expected[i].kind);
        // The ranges must follow each other without gaps. With 6 vertices for each square, they
        // begin at 0, 12, 18, 24 and 36.
        EXPECT_EQ(triangles.ranges[i].first, first);
        EXPECT_EQ(triangles.ranges[i].count, expected[i].pieces * 6);
        first += triangles.ranges[i].count;
    }
}

TEST(RollextTriangles, WholePixelsAreRectanglesOfEqualRows) {
    Scene scene;
    scene.pieces = {square(true)};
    const Triangles whole = triangles_of(scene, 0, true);
    ASSERT_EQ(whole.vertices.size(), 6u);
    // The corners at 20 and 10 are outside: the last column is 19 and the last row 9. The vertices
    // lie half a pixel beyond the outermost pixel centres, at -0.5 and 9.5.
    EXPECT_EQ(whole.vertices[0].clip, (Clip{0, 19, 0, 9}));
    EXPECT_EQ(whole.vertices[0].x, -0.5F);
    EXPECT_EQ(whole.vertices[0].y, 9.5F);

    scene.pieces[0].corners[3].x = 10;  // now each row begins in another column
    // Ten rows with a rectangle of 6 vertices each make 60. Without whole pixels, two triangles
    // are still enough.
    EXPECT_EQ(triangles_of(scene, 0, true).vertices.size(), 60u);
    EXPECT_EQ(triangles_of(scene, 0, false).vertices.size(), 6u);
}

TEST(RollextTriangles, WhatAProgramGetsWrongStaysSmall) {
    Scene scene;
    Piece slanted = square(true);
    // The left edge moves 256 columns over 384 rows, so whole pixels need hundreds of rectangles
    // for a single piece.
    slanted.corners = {{{-256, -192}, {0, -192}, {255, 192}, {0, 192}}};
    scene.pieces.assign(Scene::most_pieces, slanted);
    const Triangles many = triangles_of(scene, 0, true);
    EXPECT_FALSE(many.complete);
    EXPECT_LE(many.vertices.size(), Triangles::most_vertices);

    // Corner 1 belongs to one half only, because the piece is split between corners 0 and 2.
    slanted.corners[1].x = NAN;
    scene.pieces = {slanted};
    EXPECT_EQ(triangles_of(scene, 0, false).vertices.size(), 3u);  // only the half without the NaN corner
}

}  // namespace
}  // namespace ivra::rollext
