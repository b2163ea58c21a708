/*
 * Turns a piece's corners into the pixels that it covers, row by row. The constructor keeps the
 * edges that are not horizontal and works out the range of rows. in_row() then crosses those edges
 * with one row and returns the columns between the outermost crossings, limited to the clip.
 */
#include "machine/rollext/piece_outline.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace ivra::rollext {

PieceOutline::PieceOutline(const Piece& piece, const Clip& clip)
    : left_(clip.left), right_(std::max<int32_t>(clip.right, clip.left - 1)) {
    constexpr double infinity = std::numeric_limits<double>::infinity();
    double highest = -infinity, deepest = infinity;
    for (size_t i = 0; i < piece.corner_count; ++i) {
        const Corner from = piece.corners[i], to = piece.corners[(i + 1) % piece.corner_count];
        highest = std::max<double>(highest, from.y);
        deepest = std::min<double>(deepest, from.y);
        // in_row() divides by `up`, so an edge without height must not get in.
        if (from.y == to.y) continue;
        edges_[edge_count_++] = {.x = from.x,
                                 .y = from.y,
                                 .across = double{to.x} - from.x,
                                 .up = double{to.y} - from.y,
                                 .low = std::min(from.y, to.y),
                                 .high = std::max(from.y, to.y)};
    }
    // Clamped while still a double, because a far corner would not fit in the integer. With the
    // default clip, a piece below the picture gets top -192 and bottom -191, so it has no rows.
    const double top = std::floor(std::clamp<double>(highest, lowest - 1, topmost));
    const double bottom = std::ceil(std::clamp<double>(deepest, lowest, topmost + 1));
    top_ = std::min<int32_t>(static_cast<int32_t>(top), clip.high);
    bottom_ = std::max<int32_t>(static_cast<int32_t>(bottom), clip.low);
}

Columns PieceOutline::in_row(int32_t y) const {
    double left = std::numeric_limits<double>::infinity(), right = -left;
    for (size_t i = 0; i < edge_count_; ++i) {
        const Edge& edge = edges_[i];
        if (!(edge.low <= y && y < edge.high)) continue;
        const double x = (y - edge.y) * edge.across / edge.up + edge.x;
        if (!std::isfinite(x)) return {};
        left = std::min(left, x);
        right = std::max(right, x);
    }
    // Clamps x before the conversion, because a corner may be too far away for an integer.
    const auto column = [&](double x) {
        // Rounding both ends up keeps each x with left <= x < right. From 2.3 to 5, these are
        // columns 3 and 4, and a neighbour that begins at 5 continues there without overlap.
        return static_cast<int32_t>(std::clamp<double>(std::ceil(x), left_, right_ + 1));
    };
    return left < right ? Columns{column(left), column(right)} : Columns{};
}

}  // namespace ivra::rollext
