// Cuts a scene's pieces into triangles, in the order in which the graphics card draws them.
#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

#include "machine/rollext/scene.h"

namespace ivra::rollext {

// A corner of a triangle. All three corners have the same values, except for `x` and `y`.
struct Vertex {
    // `look` holds the palette's row in bits 0 to 9. The opacity starts at opacity_bit, and the table's
    // number at table_bit.
    static constexpr uint32_t opacity_bit = 10, table_bit = 14;
    static constexpr uint32_t whole_pixels = 1 << 17;  // the piece covers whole pixels of the board

    float x, y;
    Plane q;
    float depth;
    Plane u, v;
    uint32_t texel;  // column in bits 0 to 10, row in the bits above
    uint32_t look;
    Clip clip;
};
static_assert(sizeof(Vertex) == 64);

enum class DrawKind : uint8_t {
    DepthTested,    // hidden by nearer pieces
    Untested,       // drawn over all earlier pieces; its depth is stored
    UntestedMixed,  // blended with all earlier pieces; its depth is not stored
    Late,
    Panel
};

struct Triangles {
    struct Range {
        uint32_t first, count;  // vertices
        DrawKind kind;
    };
    // Far more than the chip has time to draw in a frame.
    static constexpr size_t most_vertices = 1 << 18;

    std::vector<Vertex> vertices;
    std::vector<Range> ranges;  // in drawing order; Late and Panel come at the end, in this order
    bool complete = true;       // false if there was no room for the last pieces
};

// Adds `wide_columns` on each side of the picture. If `whole_pixels` is true, flat pieces cover whole pixels
// of the board.
Triangles triangles_of(const Scene& scene, uint32_t wide_columns, bool whole_pixels);

}  // namespace ivra::rollext
