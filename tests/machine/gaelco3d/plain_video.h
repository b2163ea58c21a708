// The board's picture again, pixel by pixel and slowly: the judge of what draws it fast.
#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <optional>
#include <vector>

#include "machine/gaelco3d/polygon_words.h"
#include "machine/gaelco3d/test_textures.h"

namespace ivra::gaelco3d {

// Draws polygons straight from their definition, working out every pixel from its own position.
// For each line, draw finds the span between the edges, then draw_pair tests depth and stores
// where in the textures each pixel lies. Colours are looked up only in colour, so a change of the
// palette also changes what was drawn before. The textures are held by reference and must outlive
// this object.
class PlainVideo {
public:
    static constexpr int32_t columns = 576, lines = 432;

    explicit PlainVideo(const TestTextures& textures) : textures_(textures) {}

    std::vector<uint16_t> palette = std::vector<uint16_t>(0x8000);

    void draw(const TestPolygon& polygon, int32_t field) {
        // A field is every second line, so 0 draws the even lines and 1 the odd ones. What the
        // other field drew stays.
        for (int32_t line = field; line < lines; line += 2) {
            const int32_t y = 215 - line;
            std::optional<std::pair<int64_t, int64_t>> span = span_at(polygon, y);
            if (!span) continue;
            // Pairs of pixels share a depth, and whether they are drawn at all.
            for (int32_t column = 0; column < columns; column += 2) {
                const int64_t x = column - 288;
                const bool covers[] = {x >= span->first && x <= span->second,
                                       x + 1 >= span->first && x + 1 <= span->second};
                if (covers[0] || covers[1]) draw_pair(polygon, column, line, covers);
            }
        }
    }

    // 0xAABBGGRR
    uint32_t colour(int32_t column, int32_t line) const {
        const Pixel& pixel = pixels_[at(column, line)];
        uint32_t sums[3] = {};
        for (uint32_t right = 0; right < 2; ++right) {
            for (uint32_t below = 0; below < 2; ++below) {
                // Positions wrap at the edges of a page, so the right neighbour of column 4095 is
                // column 0 of the same row.
                const uint32_t u = (pixel.u / 16 + right) % 4096, v = (pixel.v / 16 + below) % 1024;
                const uint32_t row = (pixel.page * 1024 + v) % TestTextures::rows;
                const uint16_t entry = palette[pixel.bank * 256U + textures_.texels[size_t{row} * 4096 + u]];
                // The four weights add up to 16 * 16 = 256. A full part of 31 thus sums to 7936,
                // and dividing by 32 gives 248, the brightest value possible.
                const uint32_t weight =
                    (right ? pixel.u % 16 : 16 - pixel.u % 16) * (below ? pixel.v % 16 : 16 - pixel.v % 16);
                for (int part = 0; part < 3; ++part) sums[part] += (entry >> (10 - 5 * part) & 31) * weight;
            }
        }
        return 0xFF000000 | sums[0] / 32 | sums[1] / 32 << 8 | sums[2] / 32 << 16;
    }

private:
    struct Pixel {  // u and v in sixteenths of a texel
        uint32_t u = 0, v = 0, page = 0, bank = 0;
    };
    struct Sample {
        Pixel pixel;
        int64_t depth;
        bool in_front;
    };

    static size_t at(int32_t column, int32_t line) { return static_cast<size_t>(line * columns + column); }

    // From the leftmost edge to the rightmost, and only the polygon's last line has lower ends of edges.
    static std::optional<std::pair<int64_t, int64_t>> span_at(const TestPolygon& polygon, int32_t y) {
        const auto by_y = [](TestCorner a, TestCorner b) { return a.y < b.y; };
        const int32_t bottom = std::ranges::min(polygon.corners, by_y).y;
        std::optional<std::pair<int64_t, int64_t>> span;
        for (size_t edge = 0; edge < polygon.corners.size(); ++edge) {
            TestCorner upper = polygon.corners[edge];
            TestCorner lower = polygon.corners[(edge + 1) % polygon.corners.size()];
            // A level edge has no slope to follow. The edges that meet its ends give the span
            // instead.
            if (upper.y == lower.y) continue;
            if (upper.y < lower.y) std::swap(upper, lower);
            // Leaving out lower ends keeps an edge that stops at a corner from widening the span
            // there, as the next edge takes over. On the bottom line no edge takes over, so the
            // ends count.
            if (y > upper.y || y < lower.y || (y == lower.y && y != bottom)) continue;
            // A step is in 1024ths of a pixel per line down. From x = 10 with a step of 512, three
            // lines down give 10 + 1.5, rounded down to 11.
            const auto x =
                static_cast<int64_t>(std::floor(upper.x + double(upper.y - y) * polygon.step(edge) / 1024));
            span = span ? std::pair(std::min(span->first, x), std::max(span->second, x)) : std::pair(x, x);
        }
        return span;
    }

    static int64_t whole(float value) {
        // Where w is 0 the division can give infinity or no number at all. Converting those to an
        // integer is undefined in C++, so they are limited first.
        return std::isnan(value) ? 0 : static_cast<int64_t>(std::clamp(value, -0x1p30F, 0x1p30F));
    }

    static Sample sample(const TestPolygon& polygon, int32_t column, int32_t line) {
        const auto x = static_cast<float>(column - 288), y = static_cast<float>(215 - line);
        const auto value = [x, y](const TestSlope& slope) {
            // The order of the additions matters, as float rounds after each of them.
            return slope.y * y + slope.middle + slope.x * x;
        };
        const float w = value(polygon.w);
        const int64_t u = whole(std::floor(value(polygon.u) / w * 16));
        const int64_t v = whole(std::floor(value(polygon.v) / w * 16));
        // The texel's address is one number: 12 bits of column, 10 of row and 3 of page. Running
        // past column 4095 therefore carries into the next row. For negative positions, shift and
        // mask agree: -1 becomes texel -1 and fifteen sixteenths.
        const auto address = static_cast<uint32_t>((polygon.texel + (u >> 4) + (v >> 4) * 4096) & 0x1FFFFFF);
        return {{address % 4096 * 16 + static_cast<uint32_t>(u & 15),
                 address / 4096 % 1024 * 16 + static_cast<uint32_t>(v & 15), address >> 22, polygon.bank},
                whole(polygon.z / w),
                w > 0};
    }

    bool is_hidden(const Pixel& pixel) const {
        return pixel.page % 4 == 0 && textures_.hidden[size_t{pixel.v / 16} * 4096 + pixel.u / 16];
    }

    void draw_pair(const TestPolygon& polygon, int32_t column, int32_t line, const bool (&covers)[2]) {
        const Sample left = sample(polygon, column, line), right = sample(polygon, column + 2, line);
        uint16_t& depth = depths_[at(column, line) / 2];
        // A negative depth skips the comparison and is drawn in any case. The depths start at 0,
        // so on a fresh picture nothing else gets through until such a polygon has set them.
        if (!left.in_front || (left.depth >= 0 && left.depth >= depth)) return;
        // The second pixel isn't sampled itself: it lies halfway between this pair's first pixel
        // and the next pair's.
        const Pixel pair[] = {left.pixel,
                              {(left.pixel.u + right.pixel.u) / 2, (left.pixel.v + right.pixel.v) / 2,
                               left.pixel.page, polygon.bank}};
        bool both = true;
        for (int32_t i = 0; i < 2; ++i) {
            const bool drawn = covers[i] && !is_hidden(pair[i]);
            both &= drawn;
            // Bank 0x7F draws only where column plus line is odd, like a chessboard, and what was
            // there before shows between. The skipped pixels still count as drawn for the depth.
            if (drawn && (polygon.bank != 0x7F || (column + i + line) % 2))
                pixels_[at(column + i, line)] = pair[i];
        }
        // A pair with a hole or an edge in it keeps its old depth, because the new one would also
        // hide what shows through the other pixel.
        if (both) depth = static_cast<uint16_t>(std::abs(left.depth));
    }

    const TestTextures& textures_;
    std::vector<Pixel> pixels_ = std::vector<Pixel>(columns * lines);
    std::vector<uint16_t> depths_ = std::vector<uint16_t>(columns * lines / 2);
};

}  // namespace ivra::gaelco3d
