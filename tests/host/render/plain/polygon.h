// Finds the pixels that a polygon covers. A pixel is covered if its centre lies inside the polygon. If the
// centre lies on an edge, the pixel belongs to the polygon to the right of the edge or above it.
#pragma once

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>
#include <utility>
#include <vector>

#include "host/render/drawing.h"

namespace ivra::plain {

class Polygon {
public:
    using Corner = std::array<int64_t, 2>;  // x and y in units of 1/256 pixel, from the bottom left

    // The polygon must be convex.
    explicit Polygon(std::vector<Corner> corners) : corners_(std::move(corners)) {
        for (size_t i = 0; i < corners_.size(); ++i) {
            const Corner &a = corners_[i], &b = corners_[(i + 1) % corners_.size()];
            area_ += a[0] * b[1] - a[1] * b[0];
        }
        if (area_ < 0) std::ranges::reverse(corners_);
    }

    int64_t area() const { return area_; }  // twice the area, negative if the corners were given clockwise

    struct Pixel {
        uint32_t x, y;
        bool covered;
        bool on_edge;  // so close to an edge that a graphics card may decide differently
    };

    Pixel at(uint32_t x, uint32_t y) const {
        bool inside = area_ != 0, near = true, on_edge = false;
        for (size_t i = 0; i < corners_.size(); ++i) {
            const Corner &a = corners_[i], &b = corners_[(i + 1) % corners_.size()];
            const int64_t dx = b[0] - a[0], dy = b[1] - a[1];
            if (dx == 0 && dy == 0) continue;
            const int64_t side = dx * (int64_t{y} * 256 + 128 - a[1]) - dy * (int64_t{x} * 256 + 128 - a[0]);
            inside &= side > 0 || (side == 0 && (dy < 0 || (dy == 0 && dx > 0)));
            const double distance =
                static_cast<double>(side) / std::hypot(static_cast<double>(dx), static_cast<double>(dy));
            near &= distance > -close;
            on_edge |= std::abs(distance) < close;
        }
        return {x, y, inside, near && on_edge};
    }

    // Calls `visit` for all pixels in `within` that the polygon may cover.
    template <class Visit>
    void visit_pixels(const Area& within, const Visit& visit) const {
        if (corners_.empty()) return;
        Corner first = corners_[0], last = first;
        for (const Corner& corner : corners_) {
            for (size_t i = 0; i < 2; ++i) {
                first[i] = std::min(first[i], corner[i]);
                last[i] = std::max(last[i], corner[i]);
            }
        }
        const auto from = [](int64_t corner, int32_t start) {
            return std::max<int64_t>(corner / 256 - 1, start);
        };
        const auto to = [](int64_t corner, int32_t start, int32_t size) {
            return std::min<int64_t>(corner / 256 + 1, int64_t{start} + size - 1);
        };
        for (int64_t y = from(first[1], within.y); y <= to(last[1], within.y, within.height); ++y) {
            for (int64_t x = from(first[0], within.x); x <= to(last[0], within.x, within.width); ++x) {
                const Pixel pixel = at(static_cast<uint32_t>(x), static_cast<uint32_t>(y));
                if (pixel.covered || pixel.on_edge) visit(pixel);
            }
        }
    }

private:
    static constexpr double close = 8;  // in units of 1/256 pixel

    std::vector<Corner> corners_;
    int64_t area_ = 0;
};

}  // namespace ivra::plain
