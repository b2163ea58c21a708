#include "host/render/gaelco3d/pieces.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <span>

namespace ivra::gaelco3d {

namespace {

// The middle of the board's pixel at x = 0, y = 0.
constexpr double middle_x = middle_column + 0.5, middle_y = middle_line + 0.5;

double x_of(const Edge& edge, double y) {
    return middle_x + (edge.x_top + (edge.top - y) * edge.step) / Edge::one;
}

// The x positions of a piece's left and right sides at some height, in board pixels.
struct Ends {
    double left, right;
};

Ends ends_at(std::span<const Edge* const> edges, double y) {
    Ends ends = {INFINITY, -INFINITY};
    for (const Edge* edge : edges) {
        const double x = x_of(*edge, y);
        ends = {std::min(ends.left, x), std::max(ends.right, x)};
    }
    return ends;
}

class Cutter {
public:
    Cutter(const Scene& scene, const PieceShapes& shapes)
        : scene_(scene),
          shapes_(shapes),
          picture_{-board_pixels(shapes.widen), picture_columns + board_pixels(shapes.widen)},
          outermost_{std::ceil(picture_.left) + 0.5, std::floor(picture_.right) - 0.5},
          margin_(shapes.wide_edges ? 0.5 : 0) {}

    Pieces cut() {
        if (shapes_.widen && !scene_.has_wide_models && !scene_.polygons.polygons.empty()) empty_sides();
        for (const Polygon& polygon : scene_.polygons.polygons) {
            if (!pieces_.complete) break;
            const size_t first = pieces_.vertices.size();
            corner_ = {.x = 0,
                       .y = 0,
                       .z = polygon.z,
                       .u = polygon.u,
                       .w = polygon.w,
                       .v = polygon.v,
                       .texel = polygon.texel,
                       .look = polygon.bank};
            const std::span<const Edge> edges = scene_.polygons.edges_of(polygon);
            if (shapes_.whole_pixels && polygon.w.x == 0 && polygon.w.y == 0)
                cut_into_whole_pixels(polygon, edges);
            else
                cut_outline(polygon, edges);
            add_range(first, polygon.is_see_through(), polygon.z < 0);
        }
        return std::move(pieces_);
    }

private:
    void add_range(size_t first, bool see_through, bool ignores_depth) {
        const auto count = static_cast<uint32_t>(pieces_.vertices.size() - first);
        if (count == 0) return;
        if (!pieces_.ranges.empty()) {
            Pieces::Range& last = pieces_.ranges.back();
            if (last.see_through == see_through && last.ignores_depth == ignores_depth) {
                last.count += count;
                return;
            }
        }
        pieces_.ranges.push_back({static_cast<uint32_t>(first), count, see_through, ignores_depth});
    }

    // Adds a piece as two triangles, unless it lies to the left or right of the picture.
    void add_piece(double top, Ends at_top, double bottom, Ends at_bottom) {
        if (std::max(at_top.right, at_bottom.right) <= picture_.left ||
            std::min(at_top.left, at_bottom.left) >= picture_.right)
            return;
        if (pieces_.vertices.size() + 6 > Pieces::most_vertices) {
            pieces_.complete = false;
            return;
        }
        const auto add = [this](double x, double y) {
            corner_.x = static_cast<float>(x);
            corner_.y = static_cast<float>(y);
            pieces_.vertices.push_back(corner_);
        };
        add(at_top.left, top);
        add(at_top.right, top);
        add(at_bottom.right, bottom);
        add(at_top.left, top);
        add(at_bottom.right, bottom);
        add(at_bottom.left, bottom);
    }

    // Paints the black strips on both sides of a widened picture. The left strip ends where the board's own
    // picture begins: at x = 0.5, or at x = 0 with wide edges. The right strip mirrors the left strip.
    void empty_sides() {
        corner_ = {};
        corner_.look = Vertex::empty;
        const double open = 0.5 - margin_;
        for (const Ends side : {Ends{picture_.left, open}, Ends{picture_columns - open, picture_.right}})
            add_piece(0, side, picture_lines, side);
        add_range(0, false, true);
    }

    // --- Whole pixels of the board

    // If the polygon covers the same columns in several successive lines, these lines become a single
    // rectangle.
    void cut_into_whole_pixels(const Polygon& polygon, std::span<const Edge> edges) {
        const auto wide_columns = static_cast<int32_t>(std::ceil(-picture_.left));
        corner_.look |= Vertex::whole_pixels;
        Columns columns;
        int32_t first = polygon.first_line();
        for (int32_t line = first; line <= polygon.end_line(); ++line) {
            const Columns next =
                line < polygon.end_line() ? columns_in_line(polygon, edges, line, wide_columns) : Columns{};
            if (next == columns) continue;
            const Ends ends = {static_cast<double>(columns.first), static_cast<double>(columns.end)};
            if (!columns.empty()) add_piece(first, ends, line, ends);
            columns = next;
            first = line;
        }
    }

    // --- Outlines

    void cut_outline(const Polygon& polygon, std::span<const Edge> edges) {
        heights_.clear();
        for (const Edge& edge : edges) heights_.insert(heights_.end(), {edge.top, edge.bottom});
        std::ranges::sort(heights_, std::greater());
        heights_.erase(std::unique(heights_.begin(), heights_.end()), heights_.end());

        add_rim(polygon.top, -0.5, polygon.top == middle_line, edges);
        for (size_t i = 0; i + 1 < heights_.size(); ++i) {
            const int32_t top = heights_[i], bottom = heights_[i + 1];
            across_.clear();
            for (const Edge& edge : edges)
                if (edge.top >= top && edge.bottom <= bottom) across_.push_back(&edge);
            cut_slab(std::min(top, middle_line + 1), std::max(bottom, middle_line - picture_lines));
        }
        add_rim(polygon.bottom, 0.5, polygon.bottom == middle_line + 1 - picture_lines, edges);
    }

    // Cuts a horizontal slice of a polygon into pieces. Each edge in `across_` crosses the whole slice from
    // `top` to `bottom`.
    void cut_slab(double top, double bottom) {
        if (top <= bottom || across_.empty()) return;
        cuts_ = {top, bottom};
        const auto cut_between = [&](double at_top, double at_bottom) {
            if (at_top * at_bottom < 0) cuts_.push_back(top + (bottom - top) * at_top / (at_top - at_bottom));
        };
        for (size_t i = 0; i < across_.size(); ++i) {
            const double x_top = x_of(*across_[i], top), x_bottom = x_of(*across_[i], bottom);
            for (size_t j = i + 1; j < across_.size(); ++j)
                cut_between(x_top - x_of(*across_[j], top), x_bottom - x_of(*across_[j], bottom));
            for (const double column : {outermost_.left, outermost_.right})
                cut_between(x_top - column, x_bottom - column);
        }
        std::ranges::sort(cuts_, std::greater());
        for (size_t i = 0; i + 1 < cuts_.size() && pieces_.complete; ++i)
            if (cuts_[i] > cuts_[i + 1]) add_outlined(cuts_[i], cuts_[i + 1]);
    }

    void add_outlined(double top, double bottom) {
        Ends at_top = ends_at(across_, top), at_bottom = ends_at(across_, bottom);
        reach_out(at_top, at_bottom);
        add_piece(middle_y - top, at_top, middle_y - bottom, at_bottom);
    }

    // Moves the left and right sides of a piece outwards by `margin_`. A side that reaches the middle of the
    // leftmost or rightmost board pixel moves to the edge of the picture instead, because the board then
    // fills the whole pixel.
    void reach_out(Ends& at_top, Ends& at_bottom) const {
        const bool to_left = at_top.left + at_bottom.left <= 2 * outermost_.left;
        const bool to_right = at_top.right + at_bottom.right >= 2 * outermost_.right;
        for (Ends* ends : {&at_top, &at_bottom}) {
            ends->left = to_left ? picture_.left : ends->left - margin_;
            ends->right = to_right ? picture_.right : ends->right + margin_;
        }
    }
    void add_rim(int32_t y, double height, bool is_outermost, std::span<const Edge> edges) {
        if (!is_outermost && !shapes_.wide_edges) return;
        across_.clear();
        for (const Edge& edge : edges)
            if (edge.top >= y && edge.bottom <= y) across_.push_back(&edge);
        Ends ends = ends_at(across_, y), same = ends;
        reach_out(ends, same);
        const double line = middle_y - y;
        add_piece(std::min(line, line + height), ends, std::max(line, line + height), ends);
    }

    const Scene& scene_;
    const PieceShapes shapes_;
    const Ends picture_;  // the left and right edges of the picture
    // The middles of the leftmost and rightmost board pixels. Pixels that are only partly in the picture do
    // not count.
    const Ends outermost_;
    const double margin_;

    Pieces pieces_;
    Vertex corner_{};
    std::vector<int32_t> heights_;
    std::vector<const Edge*> across_;
    std::vector<double> cuts_;
};

}  // namespace

Pieces cut_into_pieces(const Scene& scene, const PieceShapes& shapes) {
    return Cutter(scene, shapes).cut();
}

}  // namespace ivra::gaelco3d
