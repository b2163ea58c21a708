// Cuts a frame's polygons into triangles that cover what the board would fill.
//
// On each line, the board fills everything between a polygon's leftmost and rightmost edges. To get pieces
// with straight sides, each polygon is cut wherever a different edge becomes the leftmost or rightmost.
#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

#include "machine/gaelco3d/video/scene.h"

namespace ivra::gaelco3d {

// Converts a length in pixels of a 640 by 480 picture to pixels of the board's own 576 by 432 picture.
constexpr double board_pixels(double pixels) {
    return pixels * 9 / 10;
}

// A corner of a piece. Everything except its position is the same for the whole piece.
struct Vertex {
    // Flags in `look`. The bits below them hold the palette's bank.
    static constexpr uint32_t whole_pixels = 0x100;  // the piece covers whole pixels of the board
    static constexpr uint32_t empty = 0x200;         // black, behind everything

    float x, y;  // in board pixels, from the top left of the board's picture
    float z;
    Slope u, w, v;
    uint32_t texel;
    uint32_t look;
};
static_assert(sizeof(Vertex) == 56);

struct Pieces {
    struct Range {
        uint32_t first, count;  // vertices
        bool see_through;
        bool ignores_depth;  // covers everything drawn before, even if that is nearer
    };
    // Several times more than the board can compute in a frame.
    static constexpr size_t most_vertices = 1 << 18;

    std::vector<Vertex> vertices;
    std::vector<Range> ranges;  // in the order in which they are drawn
    bool complete = true;       // false: the last polygons are missing
};

struct PieceShapes {
    uint32_t widen = 0;         // columns added on each side of a 640 by 480 picture
    bool whole_pixels = false;  // flat pieces cover whole pixels of the board
    // Makes polygons half a board pixel larger on every side. Polygons that cover whole pixels keep their
    // size.
    bool wide_edges = false;
};

Pieces cut_into_pieces(const Scene& scene, const PieceShapes& shapes);

}  // namespace ivra::gaelco3d
