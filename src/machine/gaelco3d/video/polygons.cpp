#include "machine/gaelco3d/video/polygons.h"

#include <algorithm>
#include <limits>

#include "base/bytes.h"
#include "machine/chips/tms32031/float_format.h"

namespace ivra::gaelco3d {

namespace {

// The first words of a polygon. They are followed by two words for each edge: the corner where the edge ends,
// and the edge's slope.
enum Word : uint32_t { Z, VUp, VRight, WUp, WRight, UUp, URight, V, W, U, Bank, Texel, FirstCorner };

struct Corner {
    int16_t x, y;
};

Corner corner_of(uint32_t word) {
    return {static_cast<int16_t>(word >> 16), static_cast<int16_t>(sign_extend(word, 14))};
}

}  // namespace

bool PolygonReader::write(uint32_t word, PolygonList& list) {
    if (count_ == longest) count_ = 0;  // no polygon is longer, so start again
    words_[count_++] = word;
    if (!is_complete()) return false;
    add_polygon(list);
    count_ = 0;
    return true;
}

// True if the polygon's last corner has arrived. In that corner, the two highest bits of y differ.
bool PolygonReader::is_complete() const {
    if (count_ < FirstCorner + 3 || count_ % 2 == 0) return false;
    const uint32_t corner = words_[count_ - 2];
    return bit(corner, 14) != bit(corner, 15);
}

void PolygonReader::add_polygon(PolygonList& list) const {
    const auto slope = [this](Word x, Word y, Word middle) {
        return Slope{tms_to_ieee(words_[x]), tms_to_ieee(words_[y]), tms_to_ieee(words_[middle])};
    };
    Polygon polygon = {.z = tms_to_ieee(words_[Z]),
                       .u = slope(URight, UUp, U),
                       .v = slope(VRight, VUp, V),
                       .w = slope(WRight, WUp, W),
                       .texel = words_[Texel],
                       .bank = static_cast<uint8_t>(words_[Bank] & 0x7F),
                       .first_edge = static_cast<uint32_t>(list.edges.size()),
                       .edges = 0,
                       .top = std::numeric_limits<int16_t>::min(),
                       .bottom = std::numeric_limits<int16_t>::max()};

    Corner from = corner_of(words_[FirstCorner]);
    for (uint32_t i = FirstCorner + 1; i < count_; i += 2) {
        const Corner to = corner_of(words_[i]);
        const Corner upper = from.y > to.y ? from : to, lower = from.y > to.y ? to : from;
        from = to;
        if (upper.y == lower.y) continue;
        const int32_t step = static_cast<int32_t>(words_[i + 1]) >> 7;
        list.edges.push_back({upper.x * Edge::one, step, upper.y, lower.y});
        polygon.top = std::max(polygon.top, upper.y);
        polygon.bottom = std::min(polygon.bottom, lower.y);
    }
    polygon.edges = static_cast<uint32_t>(list.edges.size()) - polygon.first_edge;

    if (polygon.edges >= 2 && polygon.first_line() < polygon.end_line())
        list.polygons.push_back(polygon);
    else
        list.edges.resize(polygon.first_edge);
}

Columns columns_in_line(const Polygon& polygon, std::span<const Edge> edges, int32_t line,
                        int32_t wide_columns) {
    const int32_t y = middle_line - line;
    int64_t left = std::numeric_limits<int64_t>::max(), right = std::numeric_limits<int64_t>::min();
    for (const Edge& edge : edges) {
        // An edge's lowest line belongs to the next edge, unless the polygon ends there.
        if (y > edge.top || y < edge.bottom || (y == edge.bottom && y != polygon.bottom)) continue;
        const int64_t x = edge.x(y);
        left = std::min(left, x);
        right = std::max(right, x);
    }
    if (left > right) return {};
    const auto column = [wide_columns](int64_t x) {  // rounds x down
        const int64_t whole = (x >> Edge::fraction_bits) + middle_column;
        return static_cast<int32_t>(
            std::clamp<int64_t>(whole, -wide_columns, picture_columns + wide_columns));
    };
    return {column(left), column(right + Edge::one)};
}

}  // namespace ivra::gaelco3d
