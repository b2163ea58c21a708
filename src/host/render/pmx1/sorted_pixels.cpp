#include "host/render/pmx1/sorted_pixels.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace ivra::pmx1 {

namespace {

uint64_t pixels_of(const Area& area) {
    return uint64_t{static_cast<uint32_t>(area.width)} * static_cast<uint32_t>(area.height);
}

// Rounds a range outwards to whole pixels, and clamps it to a row of `count` pixels. Returns the first pixel
// and the number of pixels.
std::pair<int32_t, int32_t> range(double low, double high, uint32_t count) {
    const auto limit = [last = static_cast<double>(count)](double at) {
        return static_cast<int32_t>(std::clamp(at, 0.0, last));
    };
    const int32_t first = limit(std::floor(low));
    return {first, limit(std::ceil(high)) - first};
}

}  // namespace

SortedPixels::SortedPixels(std::span<const Vertex> vertices, std::span<const Batch> batches,
                           const PictureSettings& picture) {
    for (const Batch& batch : batches) {
        const auto corners = vertices.subspan(batch.first_vertex, batch.vertex_count);
        for (size_t i = 0; i + 3 <= corners.size(); i += 3) {
            triangles_.push_back(triangle(corners.subspan(i).first<3>(), batch.is_native_2d, picture));
            area_ = area_around(area_, triangles_.back().box);
        }
    }
}

// A convex shape with the area A and an outline of length L contains at most A + L / 2 + 1 points of a grid.
SortedPixels::Triangle SortedPixels::triangle(std::span<const Vertex, 3> corners, bool native_2d,
                                              const PictureSettings& picture) {
    const uint32_t columns = screen_width + 2 * picture.widen;
    // The grid's points are the centres of pixels. Native 2D triangles are drawn in whole pixels of the chip,
    // and all other triangles in the smaller pixels of the upscaled picture.
    const uint32_t grid = native_2d ? 1 : picture.scale, pixel = native_2d ? picture.scale : 1;
    constexpr float rounding = 1 / 64.0;  // how far a card may move a corner by rounding

    std::array<double, 3> x, y;
    for (size_t i = 0; i < 3; ++i) {
        x[i] = (corners[i].x + picture.widen) * grid;
        y[i] = (screen_height - corners[i].y) * grid;
    }
    const double area = std::abs((x[1] - x[0]) * (y[2] - y[0]) - (x[2] - x[0]) * (y[1] - y[0])) / 2;
    double outline = 0;
    for (size_t i = 0; i < 3; ++i) outline += std::hypot(x[(i + 1) % 3] - x[i], y[(i + 1) % 3] - y[i]);
    if (!std::isfinite(area + outline)) {
        const Area all = whole_area(picture.width(), picture.height());
        return {all, pixels_of(all)};
    }

    const auto [low_x, high_x] = std::ranges::minmax(x);
    const auto [low_y, high_y] = std::ranges::minmax(y);
    const auto [left, width] = range(low_x - rounding, high_x + rounding, columns * grid);
    const auto [bottom, height] = range(low_y - rounding, high_y + rounding, screen_height * grid);
    const auto size = static_cast<int32_t>(pixel);
    const Area box = {left * size, bottom * size, width * size, height * size};
    const double points = area + outline * (0.5 + rounding) + 2;
    const auto most = static_cast<double>(pixels_of(box));
    return {box, static_cast<uint64_t>(std::min(points * static_cast<double>(pixel * pixel), most))};
}

uint32_t SortedPixels::most_fragments(const Area& within) const {
    uint64_t most = 0;
    for (const Triangle& triangle : triangles_)
        most += std::min(triangle.most_fragments, pixels_of(common_area(triangle.box, within)));
    return static_cast<uint32_t>(std::min<uint64_t>(most, std::numeric_limits<uint32_t>::max()));
}

}  // namespace ivra::pmx1
