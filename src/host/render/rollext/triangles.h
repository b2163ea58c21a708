// A scene's pieces as triangles, in the order in which the card draws them.
#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

#include "machine/rollext/scene.h"

namespace ivra::rollext {

// A corner of a piece. Everything except its position is the same for the whole piece.
struct Vertex {
    // The lowest ten bits of `look` are the palette's row. The piece's opacity and table begin at these bits:
    static constexpr uint32_t opacity_bit = 10, table_bit = 14;
    static constexpr uint32_t whole_pixels = 1 << 17;  // the piece covers whole pixels of the board

    float x, y;
    Plane q;
    float depth;
    Plane u, v;
    uint32_t texel;  // column in bits 0 to 10, then the row
    uint32_t look;
    Clip clip;
};
static_assert(sizeof(Vertex) == 64);

enum class DrawKind : uint8_t {
    Sorted,         // hidden by nearer pieces
    Unsorted,       // covers all earlier pieces, and can hide later pieces that are farther away
    UnsortedMixed,  // blended with all earlier pieces, whatever their depth
    Late,
    Panel
};

struct Triangles {
    struct Range {
        uint32_t first, count;  // vertices
        DrawKind kind;
    };
    // Several times more than the chip has time for in a frame.
    static constexpr size_t most_vertices = 1 << 18;

    std::vector<Vertex> vertices;
    std::vector<Range> ranges;  // in drawing order: first the three early kinds, then Late, then Panel
    bool complete = true;       // false: the last pieces are missing
};

// `wide_columns` are added on each side of the picture. `whole_pixels`: flat pieces cover whole pixels, as on
// the board.
Triangles triangles_of(const Scene& scene, uint32_t wide_columns, bool whole_pixels);

}  // namespace ivra::rollext
