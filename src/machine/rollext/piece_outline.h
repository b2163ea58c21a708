// The pixels that a piece covers. In each row, these are all pixels from the leftmost edge to the rightmost
// edge.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>

#include "machine/rollext/scene.h"

namespace ivra::rollext {

// A range of x in one row of pixels, up to but not including `end`.
struct Columns {
    int32_t first = 0, end = 0;

    bool empty() const { return first >= end; }
    size_t count() const { return static_cast<size_t>(end - first); }  // the range must not be empty
    bool operator==(const Columns&) const = default;
};

class PieceOutline {
public:
    PieceOutline(const Piece& piece, const Clip& clip);

    // The y of the highest and of the lowest row. y counts upwards. If the outline has no rows, bottom() is
    // greater than top().
    int32_t top() const { return top_; }
    int32_t bottom() const { return bottom_; }
    Columns in_row(int32_t y) const;

private:
    struct Edge {
        double x, y;  // where the edge begins
        double across, up;
        double low, high;
    };
    std::array<Edge, 4> edges_;
    size_t edge_count_ = 0;
    int32_t left_, right_;
    int32_t top_, bottom_;
};

}  // namespace ivra::rollext
