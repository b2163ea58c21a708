/*
 * Draws textured polygons in perspective, line by line. draw_polygons finds the columns that a
 * polygon covers in a line, and draw_line walks them in pairs: a Line computes a Sample for the
 * even column, and the odd pixel takes the mean of the samples on both sides. A pixel is made from
 * its texel's address and the position inside the texel, not from a colour. Each pair shares one
 * depth, which decides between polygons, so the order of the list matters.
 */
#include "machine/gaelco3d/rasterizer.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

namespace ivra::gaelco3d {

namespace {

// Where a pixel's texel lies, in sixteenths: columns count within a row, rows within a page.
struct Sample {
    uint32_t column, row, page;
    int32_t depth;
    bool in_front;  // of the eye

    uint32_t address() const { return page | (row >> 4) * TextureRoms::row_texels | column >> 4; }
};

// Dividing by a w of 0 gives infinity or NaN, and converting these to an integer is undefined. NaN
// therefore becomes 0, and everything else is clamped to 2^30 on either side.
int32_t whole(float value) {
    constexpr float most = 1 << 30;
    return std::isnan(value) ? 0 : static_cast<int32_t>(std::clamp(value, -most, most));
}

// A line of a polygon.
class Line {
public:
    Line(const Polygon& polygon, int32_t line)
        : polygon_(polygon),
          u_(polygon.u.in_line(y_of(line))),
          v_(polygon.v.in_line(y_of(line))),
          w_(polygon.w.in_line(y_of(line))) {}

    Sample at(int32_t column) const {
        const auto x = static_cast<float>(column - middle_column);
        const float w = polygon_.w.x * x + w_;
        // Only u/w and v/w follow the perspective, so each sample divides anew. Rounding down
        // keeps negative positions in the right texel: -0.5 becomes -8 sixteenths, which is texel
        // -1 and 8 sixteenths into it.
        const auto u = static_cast<uint32_t>(whole(std::floor((polygon_.u.x * x + u_) / w * 16)));
        const auto v = static_cast<uint32_t>(whole(std::floor((polygon_.v.x * x + v_) / w * 16)));
        const uint32_t address = polygon_.texel + sixteenth(v) * TextureRoms::row_texels + sixteenth(u);
        return {.column = bits(address, 0, 12) << 4 | (u & 15),
                .row = bits(address, 12, 10) << 4 | (v & 15),
                .page = address & TextureRoms::page_mask,
                .depth = whole(polygon_.z / w),
                .in_front = w > 0};
    }

private:
    static float y_of(int32_t line) { return static_cast<float>(middle_line - line); }
    static uint32_t sixteenth(uint32_t value) {
        return static_cast<uint32_t>(static_cast<int32_t>(value) >> 4);
    }

    const Polygon& polygon_;
    const float u_, v_, w_;  // in the line's middle
};

// The board computes every second pixel; the one between two of them is their mean.
void draw_line(const Polygon& polygon, const TextureRoms& roms, int32_t number, Columns columns,
               FrameBuffer& target) {
    const Line line(polygon, number);
    uint64_t* const pixels = target.line(number);
    uint16_t* const depths = target.line_depths(number);
    // Of two see-through neighbours one is drawn: a chequerboard over both fields.
    const bool draws_even = !polygon.is_see_through() || number % 2 == 1;
    const bool draws_odd = !polygon.is_see_through() || number % 2 == 0;
    const auto put = [&](int32_t column, const Sample& sample, uint32_t address) {
        pixels[column] = pixel_word(address, polygon.bank, sample.column & 15, sample.row & 15);
    };

    // Starts at an even column even if the line begins at the odd one, because that pixel's mean
    // and depth need this sample.
    Sample next = line.at(columns.first & ~1);
    for (int32_t column = columns.first & ~1; column < columns.end; column += 2) {
        const Sample even = next;
        next = line.at(column + 2);
        uint16_t& depth = depths[column / 2];
        // A negative depth passes whatever is stored. An equal depth is refused, so the polygon
        // drawn first keeps the pixels.
        if (!even.in_front || (even.depth >= 0 && even.depth >= depth)) continue;

        // For example, columns 88 and 108 have the mean 98: texel 6, 2 sixteenths into it.
        const Sample odd = {.column = (even.column + next.column) / 2,
                            .row = (even.row + next.row) / 2,
                            .page = even.page,
                            .depth = even.depth,
                            .in_front = true};
        const uint32_t even_address = even.address(), odd_address = odd.address();
        const bool has_even = column >= columns.first && !roms.is_transparent(even_address);
        const bool has_odd = column + 1 < columns.end && !roms.is_transparent(odd_address);
        if (has_even && draws_even) put(column, even, even_address);
        if (has_odd && draws_odd) put(column + 1, odd, odd_address);
        // A pair with a transparent pixel, or with one outside the line, keeps its old depth, so
        // that a later polygon farther away can still show there.
        if (has_even && has_odd) depth = static_cast<uint16_t>(std::abs(even.depth));
    }
}

}  // namespace

void draw_polygons(const PolygonList& list, const TextureRoms& roms, uint32_t field, LineShare share,
                   FrameBuffer& target) {
    for (const Polygon& polygon : list.polygons) {
        const std::span<const Edge> edges = list.edges_of(polygon);
        share.for_each(field, polygon.first_line(), polygon.end_line(), [&](int32_t line) {
            const Columns columns = columns_in_line(polygon, edges, line);
            if (columns.empty()) return;
            target.drawn[static_cast<size_t>(line)] = true;
            draw_line(polygon, roms, line, columns, target);
        });
    }
}

}  // namespace ivra::gaelco3d
