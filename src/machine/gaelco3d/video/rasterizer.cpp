#include "machine/gaelco3d/video/rasterizer.h"

#include <cstdlib>

namespace ivra::gaelco3d {

namespace {

// Where a pixel lies in the textures: its column and row in a page, in sixteenths of a texel.
struct Place {
    uint32_t column, row, page;

    uint32_t address() const { return page | (row >> 4) * TextureRoms::row_texels | column >> 4; }
};

// Four pixels are computed at once.
using Floats [[gnu::vector_size(16)]] = float;
using Numbers [[gnu::vector_size(16)]] = int32_t;
using Words [[gnu::vector_size(16)]] = uint32_t;

Floats limited(Floats value) {
    const Floats most = Floats{} + (1 << 30), none{};
    value = value > most ? most : value < -most ? -most : value;
    return value == value ? value : none;
}
Numbers towards_zero(Floats value) {
    return __builtin_convertvector(limited(value), Numbers);
}
Numbers rounded_down(Floats value) {
    value = limited(value);
    const Numbers whole = __builtin_convertvector(value, Numbers);
    return whole + (__builtin_convertvector(whole, Floats) > value);  // a comparison gives -1 if it is true
}

// The depth and the texture coordinates of every second pixel in a line of a polygon. The board doesn't
// compute these values for the pixels in between.
class Samples {
public:
    Samples(const Polygon& polygon, int32_t line, Columns columns) {
        const auto y = static_cast<float>(middle_line - line);
        const float line_u = polygon.u.in_line(y), line_v = polygon.v.in_line(y),
                    line_w = polygon.w.in_line(y);
        const auto first = static_cast<float>(columns.first - middle_column);
        Floats x = Floats{0, 2, 4, 6} + first;
        const int32_t count = (columns.end - columns.first) / 2 + 2;
        for (Four* four = fours_; four < fours_ + (count + 3) / 4; ++four, x += 8) {
            four->w = polygon.w.x * x + line_w;
            four->depth = towards_zero(polygon.z / four->w);
            const Numbers u = rounded_down((polygon.u.x * x + line_u) / four->w * 16);
            const Numbers v = rounded_down((polygon.v.x * x + line_v) / four->w * 16);
            const Words address = polygon.texel + Words(v >> 4) * TextureRoms::row_texels + Words(u >> 4);
            four->column = (address & 0xFFF) << 4 | (Words(u) & 15);
            four->row = (address >> 12 & 0x3FF) << 4 | (Words(v) & 15);
            four->page = address & TextureRoms::page_mask;
        }
    }

    // True if the pixel is in front of the eye.
    bool in_front(int32_t i) const { return fours_[i / 4].w[i % 4] > 0; }
    int32_t depth(int32_t i) const { return fours_[i / 4].depth[i % 4]; }
    Place place(int32_t i) const {
        const Four& four = fours_[i / 4];
        return {four.column[i % 4], four.row[i % 4], four.page[i % 4]};
    }

private:
    struct Four {
        Floats w;
        Numbers depth;
        Words column, row, page;
    };

    Four fours_[picture_columns / 8 + 1];
};

void draw_line(const Polygon& polygon, const TextureRoms& roms, int32_t line, Columns columns,
               FrameBuffer& target) {
    uint64_t* const pixels = target.line(line);
    uint16_t* const depths = target.line_depths(line);
    // Only every second pixel of a see-through polygon is drawn, so that the two fields together show a
    // chequerboard.
    const bool draws_even = !polygon.is_see_through() || line % 2 == 1;
    const bool draws_odd = !polygon.is_see_through() || line % 2 == 0;
    const auto put = [&](int32_t column, const Place& place, uint32_t address) {
        pixels[column] = pixel_word(address, polygon.bank, place.column & 15, place.row & 15);
    };

    const int32_t first = columns.first & ~1;
    const Samples samples(polygon, line, {first, columns.end});
    for (int32_t column = first; column < columns.end; column += 2) {
        const int32_t i = (column - first) / 2;
        uint16_t& depth = depths[column / 2];
        if (!samples.in_front(i) || (samples.depth(i) >= 0 && samples.depth(i) >= depth)) continue;

        // The board only computes texture coordinates for every second pixel. Each pixel in between gets the
        // mean of its two neighbours' coordinates.
        const Place even = samples.place(i), next = samples.place(i + 1);
        const Place odd = {(even.column + next.column) / 2, (even.row + next.row) / 2, even.page};
        const uint32_t even_address = even.address(), odd_address = odd.address();
        const bool has_even = column >= columns.first && !roms.is_transparent(even_address);
        const bool has_odd = column + 1 < columns.end && !roms.is_transparent(odd_address);
        if (has_even && draws_even) put(column, even, even_address);
        if (has_odd && draws_odd) put(column + 1, odd, odd_address);
        if (has_even && has_odd) depth = static_cast<uint16_t>(std::abs(samples.depth(i)));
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
