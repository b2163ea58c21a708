// Draws the board's picture pixel by pixel, as a slow and simple reference for tests.
#pragma once

#include <cstdint>
#include <cstdlib>
#include <vector>

#include "machine/gaelco3d/video/plain_texel.h"

namespace ivra::gaelco3d {

// Draws polygons one field at a time into stored texels, and turns a texel into a colour only when
// asked, so a palette change also shows in pixels drawn earlier. The texels and depths start at
// zero and are kept between frames. A stored depth of zero hides every polygon whose depth is not
// negative, so a polygon of negative depth has to come first.
class PlainVideo {
public:
    static constexpr int32_t columns = 576, lines = 432;

    explicit PlainVideo(const PlainColours& colours) : colours_(colours) {}

    void draw(const TestPolygon& polygon, int32_t field) {
        for (int32_t line = field; line < lines; line += 2) {
            const auto span = plain_span(polygon, 215 - line);
            if (!span) continue;
            const double left = std::floor(span->first) + 288, right = std::floor(span->second) + 288;
            for (int32_t column = 0; column < columns; column += 2) {
                const bool covers[] = {column >= left && column <= right,
                                       column + 1 >= left && column + 1 <= right};
                if (covers[0] || covers[1]) draw_pair(polygon, column, line, covers);
            }
        }
    }

    uint32_t colour(int32_t column, int32_t line) const { return colours_.colour(texels_[at(column, line)]); }

private:
    static size_t at(int32_t column, int32_t line) { return static_cast<size_t>(line * columns + column); }

    // The two pixels share one depth value, so a nearer polygon hides both or neither.
    void draw_pair(const TestPolygon& polygon, int32_t column, int32_t line, const bool (&covers)[2]) {
        const auto sample = [&](int32_t x) {
            return plain_sample(polygon, static_cast<float>(x - 288), static_cast<float>(215 - line));
        };
        // Only even columns are sampled. The second pixel of a pair lies between this sample and
        // that of the next pair.
        const PlainSample left = sample(column), right = sample(column + 2);
        uint16_t& depth = depths_[at(column, line) / 2];
        // A negative depth passes without a comparison. Of two equal depths, the earlier polygon
        // stays.
        if (!left.in_front || (left.depth >= 0 && left.depth >= depth)) return;
        const PlainTexel pair[] = {left.texel, middle_of(left.texel, right.texel)};
        bool both = true;
        for (int32_t i = 0; i < 2; ++i) {
            const bool drawn = covers[i] && !colours_.hides(pair[i]);
            both &= drawn;
            const bool is_left_out = polygon.bank == 0x7F && (column + i + line) % 2 == 0;
            if (drawn && !is_left_out) texels_[at(column + i, line)] = pair[i];
        }
        // Pixels that the pattern of bank 0x7F leaves out still count as drawn, but a pair that is
        // partly covered or partly transparent keeps its old depth.
        if (both) depth = static_cast<uint16_t>(std::abs(left.depth));
    }

    const PlainColours& colours_;
    std::vector<PlainTexel> texels_ = std::vector<PlainTexel>(columns * lines);
    std::vector<uint16_t> depths_ = std::vector<uint16_t>(columns * lines / 2);
};

}  // namespace ivra::gaelco3d
