/*
 * Draws the icon from the corners of ivra_mark: each pixel gets the same colour, and its alpha is
 * the share of its 64 sample points inside the outline.
 */
#include "host/screen/window_icon.h"

#include <cmath>
#include <iterator>

#include "host/render/ivra_mark.h"

namespace ivra {

namespace {

bool is_inside(double across, double down) {
    for (size_t i = 1; i < std::size(ivra_mark); ++i) {
        const MarkCorner &above = ivra_mark[i - 1], &below = ivra_mark[i];
        // Bands include their top edge but not their bottom edge. A band without height is
        // skipped, so the division below is never by zero.
        if (down < above.height || down >= below.height) continue;
        const double part = (down - above.height) / (below.height - above.height);
        return std::abs(across - 12) < std::lerp(above.half_width, below.half_width, part);
    }
    return false;
}

// Returns how many of a pixel's 64 samples are inside Ivra's logo.
int covered(int x, int y) {
    // Maps the icon's middle to the mark's axis: (32 + 3.328) / 2.944 = 12.
    constexpr double margin = 3.328, pixels_a_unit = 2.944;
    int samples = 0;
    for (int sample = 0; sample < 64; ++sample) {
        const double across = (x + (sample % 8 + 0.5) / 8 + margin) / pixels_a_unit;
        const double down = (y + (sample / 8 + 0.5) / 8 + margin) / pixels_a_unit;
        samples += is_inside(across, down);
    }
    return samples;
}

}  // namespace

std::vector<uint8_t> window_icon() {
    std::vector<uint8_t> pixels;
    for (int y = 0; y < window_icon_side; ++y) {
        for (int x = 0; x < window_icon_side; ++x) {
            // Rounds to the nearest value: 32 samples give 128, and 64 give 255.
            const int alpha = (covered(x, y) * 255 + 32) / 64;
            pixels.insert(pixels.end(), {0xD8, 0xAA, 0x4C, static_cast<uint8_t>(alpha)});
        }
    }
    return pixels;
}

}  // namespace ivra
