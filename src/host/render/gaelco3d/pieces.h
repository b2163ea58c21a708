// A frame's polygons cut into triangles that cover what the board would fill.
//
// At a finer scale than the board's, a polygon still goes from its leftmost edge to its rightmost one. So it
// is cut where other edges become the outermost, and each piece has straight sides.
#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

#include "machine/gaelco3d/video/scene.h"

namespace ivra::gaelco3d {

// Converts pixels of a 640 by 480 picture to those of the board's, which has 576 by 432.
constexpr double board_pixels(double pixels) {
    return pixels * 9 / 10;
}

// A corner of a piece. Everything except its position is the same for the whole piece.
struct Vertex {
    // Flags in `look`, above the palette's bank.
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
        bool hides_all;  // whatever its depth is
    };
    // Several times more than the board has time to compute.
    static constexpr size_t most_vertices = 1 << 18;

    std::vector<Vertex> vertices;
    std::vector<Range> ranges;  // in the order in which they are drawn
    bool complete = true;       // otherwise the last polygons are missing
};

struct PieceShapes {
    uint32_t widen = 0;         // columns added on each side of a picture of 640
    bool whole_pixels = false;  // flat pieces cover whole pixels of the board
    bool wide_edges = false;    // the others are half a pixel of the board larger all around
};

Pieces cut_into_pieces(const Scene& scene, const PieceShapes& shapes);

}  // namespace ivra::gaelco3d
