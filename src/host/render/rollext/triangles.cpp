/*
 * Converts a scene's pieces into one list of vertices, with ranges that tell the renderer how to
 * draw each stretch. The Cutter goes over the pieces in three rounds and splits each into a fan of
 * triangles, or into rectangles of whole pixels for flat pieces at native resolution. Its corner_
 * carries the values that a piece's vertices share.
 */
#include "host/render/rollext/triangles.h"

#include <cmath>
#include <utility>

#include "machine/rollext/piece_outline.h"

namespace ivra::rollext {

namespace {

DrawKind kind_of(const Piece& piece) {
    if (piece.is_late()) return piece.is_flat() ? DrawKind::Panel : DrawKind::Late;
    if (piece.is_depth_tested) return DrawKind::DepthTested;
    // An opacity of 0 means that the piece is not mixed with what lies under it.
    return piece.opacity == 0 ? DrawKind::Untested : DrawKind::UntestedMixed;
}

class Cutter {
public:
    Cutter(uint32_t wide_columns, bool whole_pixels)
        : wide_columns_(wide_columns), whole_pixels_(whole_pixels) {}

    void cut(const Piece& piece, DrawKind kind) {
        const size_t first = triangles_.vertices.size();
        const Clip clip = piece.clip.widened(wide_columns_);
        // Just x and y change from corner to corner. The whole-pixel path also replaces the clip
        // and sets a flag in look, which is undone here for the next piece.
        corner_ = {.x = 0,
                   .y = 0,
                   .q = piece.q,
                   .depth = static_cast<float>(piece.depth),
                   .u = piece.u,
                   .v = piece.v,
                   .texel = piece.column | uint32_t{piece.row} * sheet_columns,
                   .look = (piece.palette * palette_rows + piece.palette_row) |
                           uint32_t{piece.opacity} << Vertex::opacity_bit |
                           uint32_t{piece.table} << Vertex::table_bit,
                   .clip = clip};
        // The fan of a piece with five corners is 0 1 2, 0 2 3 and 0 3 4.
        if (whole_pixels_ && piece.is_flat())
            cut_into_whole_pixels(PieceOutline(piece, clip));
        else
            for (size_t last = 2; last < piece.corner_count; ++last)
                add_triangle(piece.corners[0], piece.corners[last - 1], piece.corners[last]);
        add_range(first, kind);
    }
    Triangles take() { return std::move(triangles_); }

private:
    void add_range(size_t first, DrawKind kind) {
        const auto count = static_cast<uint32_t>(triangles_.vertices.size() - first);
        if (count == 0) return;
        // Joins neighbours of the same kind into one draw: 6 vertices followed by 3 become one
        // range of 9.
        if (!triangles_.ranges.empty() && triangles_.ranges.back().kind == kind)
            triangles_.ranges.back().count += count;
        else
            triangles_.ranges.push_back({static_cast<uint32_t>(first), count, kind});
    }

    void add_triangle(Corner a, Corner b, Corner c) {
        // Drops whole triangles, so that the vertex count stays a multiple of three.
        if (triangles_.vertices.size() + 3 > Triangles::most_vertices) {
            triangles_.complete = false;
            return;
        }
        for (const Corner corner : {a, b, c})
            if (!std::isfinite(corner.x) || !std::isfinite(corner.y)) return;
        for (const Corner corner : {a, b, c}) {
            corner_.x = corner.x;
            corner_.y = corner.y;
            triangles_.vertices.push_back(corner_);
        }
    }

    // Cuts a piece into rectangles of whole pixels. If the piece covers the same columns in several
    // successive rows, these rows become a single rectangle.
    void cut_into_whole_pixels(const PieceOutline& outline) {
        corner_.look |= Vertex::whole_pixels;
        Columns columns;
        int32_t top = outline.top();
        // Goes one row below the piece, where the columns count as empty, to complete the last
        // rectangle. If rows 10 to 8 cover the same columns, row 7 triggers add_rectangle with top
        // 10 and bottom 8.
        for (int32_t y = top; y >= outline.bottom() - 1; --y) {
            const Columns next = y >= outline.bottom() ? outline.in_row(y) : Columns{};
            if (next == columns) continue;
            if (!columns.empty()) add_rectangle(columns, top, y + 1);
            columns = next;
            top = y;
        }
    }
    void add_rectangle(Columns columns, int32_t top, int32_t bottom) {
        corner_.clip = {static_cast<int16_t>(columns.first), static_cast<int16_t>(columns.end - 1),
                        static_cast<int16_t>(bottom), static_cast<int16_t>(top)};
        // Pixel centres lie on whole numbers, so edges lie half a pixel off: columns 3 to 7 and
        // rows 8 to 10 span 2.5 to 7.5 and 7.5 to 10.5.
        const auto side = [](int32_t pixel) { return static_cast<float>(pixel) - 0.5F; };
        const float left = side(columns.first), right = side(columns.end), low = side(bottom),
                    high = side(top + 1);
        add_triangle({left, high}, {right, high}, {right, low});
        add_triangle({left, high}, {right, low}, {left, low});
    }

    const uint32_t wide_columns_;
    const bool whole_pixels_;
    Triangles triangles_;
    Vertex corner_{};
};

}  // namespace

Triangles triangles_of(const Scene& scene, uint32_t wide_columns, bool whole_pixels) {
    Cutter cutter(wide_columns, whole_pixels);
    const auto cut = [&](auto is_its_turn) {
        for (const Piece& piece : scene.pieces)
            if (const DrawKind kind = kind_of(piece); is_its_turn(kind)) cutter.cut(piece, kind);
    };
    // Within each round the pieces keep the scene's order, which decides what covers what among
    // untested pieces.
    cut([](DrawKind kind) { return kind < DrawKind::Late; });
    cut([](DrawKind kind) { return kind == DrawKind::Late; });
    cut([](DrawKind kind) { return kind == DrawKind::Panel; });
    return cutter.take();
}

}  // namespace ivra::rollext
