// Computes a Gaelco 3D's picture slowly, pixel by pixel, at the scale that the player chose. Tests compare
// the graphics card's picture with it.
#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <cstdlib>
#include <optional>
#include <vector>

#include "host/render/board_picture.h"
#include "machine/gaelco3d/video/plain_texel.h"

namespace ivra::gaelco3d {

class PlainScene {
public:
    const uint32_t width, height;

    PlainScene(const PlainColours& colours, const PictureSettings& settings)
        : width((640 + 2 * settings.widen) * settings.scale),
          height(480 * settings.scale),
          colours_(colours),
          settings_(settings) {}

    // Paints the black strips on both sides of a widened picture. The left strip ends where the board's own
    // picture begins: at x = 0.5, or at x = 0 with wide edges. The right strip mirrors the left strip.
    void empty_sides() {
        const double open = settings_.wide_edges ? 0 : 0.5;
        for (uint32_t row = 0; row < height; ++row) {
            for (uint32_t column = 0; column < width; ++column) {
                if (x_of(column) > open && x_of(column) < 576 - open) continue;
                pixel(column, row) = {.texel = {}, .see_through = {}, .depth = 65536, .is_empty = true};
            }
        }
    }

    void draw(const TestPolygon& polygon, std::optional<int32_t> field = {}) {
        const bool as_board =
            settings_.upscale_mode == UpscaleMode::Native && polygon.w.x == 0 && polygon.w.y == 0;
        for (uint32_t row = 0; row < height; ++row) {
            const double y = (row + 0.5) * 0.9 / settings_.scale;
            if (field && static_cast<int32_t>(y) % 2 != *field) continue;
            const auto covered = as_board ? covered_board_pixels(polygon, y) : covered_at(polygon, y);
            if (!covered) continue;
            for (uint32_t column = 0; column < width; ++column) {
                const double x = x_of(column);
                const double inside = as_board ? x : std::clamp(x, first_middle(), 576 - first_middle());
                if (inside >= covered->first && inside <= covered->second)
                    draw_pixel(pixel(column, row), polygon, x, y, as_board);
            }
        }
    }

    uint32_t colour(uint32_t x, uint32_t y) const {
        const Pixel& pixel = pixels_[size_t{y} * width + x];
        if (pixel.is_empty) return 0xFF000000;
        const uint32_t opaque = colours_.colour(pixel.texel);
        if (!pixel.see_through) return opaque;
        const uint32_t above = colours_.colour(*pixel.see_through);
        uint32_t mixed = 0xFF000000;
        for (int part = 0; part < 24; part += 8)
            mixed |= ((opaque >> part & 0xFF) + (above >> part & 0xFF)) / 2 << part;
        return mixed;
    }

private:
    struct Pixel {
        PlainTexel texel;
        std::optional<PlainTexel> see_through;
        int32_t depth = 0;
        bool is_empty = false;
    };

    Pixel& pixel(uint32_t column, uint32_t row) { return pixels_[size_t{row} * width + column]; }
    double left() const { return settings_.widen * -0.9; }
    double x_of(uint32_t column) const { return left() + (column + 0.5) * 0.9 / settings_.scale; }
    // The middle of the leftmost board pixel that is completely inside the picture. A polygon that covers
    // this point is drawn up to the picture's left edge. The corresponding point on the right is 576 -
    // first_middle().
    double first_middle() const { return std::ceil(left()) + 0.5; }

    // Returns the x positions of the polygon's left and right sides at the height `y`, in board pixels. Empty
    // if the polygon does not reach this height.
    std::optional<std::pair<double, double>> covered_at(const TestPolygon& polygon, double y) const {
        const double margin = settings_.wide_edges ? 0.5 : 0;
        const auto [bottom, top] = std::ranges::minmax(polygon.corners, {}, &TestCorner::y);
        y = 215.5 - std::clamp(y, 0.5, 431.5);
        if (y > top.y + margin || y < bottom.y - margin) return {};
        const auto span = plain_span(polygon, std::clamp<double>(y, bottom.y, top.y));
        if (!span) return {};
        return std::pair(span->first + 288.5 - margin, span->second + 288.5 + margin);
    }
    static std::optional<std::pair<double, double>> covered_board_pixels(const TestPolygon& polygon,
                                                                         double y) {
        const auto span = plain_span(polygon, 215 - std::floor(y));
        if (!span) return {};
        return std::pair(std::floor(span->first) + 288, std::floor(span->second) + 289);
    }

    void draw_pixel(Pixel& pixel, const TestPolygon& polygon, double x, double y, bool as_board) const {
        x = (as_board ? std::floor(x) : x - 0.5) - 288;
        y = 215 - (as_board ? std::floor(y) : y - 0.5);
        const auto sample = [&](double at) {
            return plain_sample(polygon, static_cast<float>(at), static_cast<float>(y));
        };
        PlainSample drawn = sample(x);
        if (!drawn.in_front) return;
        if (as_board && std::fmod(x, 2) != 0)
            drawn.texel = middle_of(sample(x - 1).texel, sample(x + 1).texel);
        if (colours_.hides(drawn.texel) || (polygon.z >= 0 && drawn.depth >= pixel.depth)) return;
        pixel.depth = static_cast<int32_t>(polygon.z < 0 ? std::abs(drawn.depth) & 0xFFFF : drawn.depth);
        if (polygon.bank == 0x7F) {
            pixel.see_through = drawn.texel;
            return;
        }
        pixel.texel = drawn.texel;
        pixel.see_through.reset();
        pixel.is_empty = false;
    }

    const PlainColours& colours_;
    const PictureSettings settings_;
    std::vector<Pixel> pixels_ = std::vector<Pixel>(size_t{width} * height);
};

}  // namespace ivra::gaelco3d
