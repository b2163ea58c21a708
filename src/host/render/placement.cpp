/*
 * Computes the places of picture, bezel and border from the window's size, without keeping any
 * state. picture_area() asks shows_bezel() first and then fits the picture either into the bezel's
 * hole or into the bare window. hole_area() and bezel_area() both start from bezel_scale() and
 * centre the bezel in the same way, so a change to one must be made in the other too.
 */
#include "host/render/placement.h"

#include <algorithm>
#include <cmath>

#include "machine/frame_inputs.h"

namespace ivra {

namespace {

// Multiplies crosswise to avoid rounding: 1440 by 1080 gives 4320 on both sides and is not wide,
// but 1441 by 1080 is.
bool is_wide(const WindowSize& window) {
    return window.height * 4 < window.width * 3;
}

// The factor that scales a bezel to the window.
double bezel_scale(const WindowSize& window, const BezelHole& bezel) {
    // The smaller factor wins, so that the whole bezel stays visible.
    return std::min(window.height / bezel.bezel_height, window.width / bezel.bezel_width);
}

// The largest area with the aspect ratio columns:rows in the middle of the window.
Area middle_area(const WindowSize& window, uint32_t columns, uint32_t rows) {
    // The height needed to fill the window's width. For 4:3 in 1920 by 1080 this is 1440, which is
    // too high, so the height is filled instead: the width becomes 4 * 1080 / 3 = 1440, with 240
    // free columns on each side.
    const uint32_t full_height = window.width * rows / columns;
    const bool fills_height = window.height < full_height;
    const uint32_t width = fills_height ? columns * window.height / rows : window.width;
    const uint32_t height = fills_height ? window.height : full_height;
    return {static_cast<int32_t>((window.width - width) / 2),
            static_cast<int32_t>((window.height - height) / 2), static_cast<int32_t>(width),
            static_cast<int32_t>(height)};
}

// The largest 4:3 area in the middle of the hole.
Area hole_area(const WindowSize& window, const BezelHole& hole) {
    const double scale = bezel_scale(window, hole);
    const double bezel_width = hole.bezel_width * scale, bezel_height = hole.bezel_height * scale;
    const double hole_width = hole.width * bezel_width, hole_height = hole.height * bezel_height;
    // A hole of 1600 by 1080 gives 1440 by 1080, and one of 1200 by 1080 gives 1200 by 900.
    const double width = std::min(hole_height * 4 / 3, hole_width), height = width * 3 / 4;
    // Adds up the margin beside the bezel, the hole's place in the bezel, and the margin inside
    // the hole.
    const double left = (window.width - bezel_width) / 2 + hole.left * bezel_width + (hole_width - width) / 2;
    const double top =
        (window.height - bezel_height) / 2 + hole.top * bezel_height + (hole_height - height) / 2;

    // Clamped, because rounding could move the area past the window's edge.
    const auto side = [](double start, double length, uint32_t window_length) {
        // In a window of 1080 rows, a start of 0.5 and a length of 1079.5 round to 1 and 1080, so
        // the length is cut to 1079.
        const long first = std::clamp<long>(std::lround(start), 0, window_length);
        return std::pair(static_cast<int32_t>(first),
                         static_cast<int32_t>(std::min<long>(std::lround(length), window_length - first)));
    };
    const auto [x, area_width] = side(left, width, window.width);
    const auto [y, area_height] = side(top, height, window.height);
    return {x, y, area_width, area_height};
}

}  // namespace

uint32_t widening(uint32_t board_columns, double width_by_height) {
    // The last step divides by this number.
    if (board_columns == 0) return 0;
    // For 640 columns at 16:9, about 213 are missing, which is 27 groups of eight. Half of each
    // group goes to each side, hence the factor 4 and the result 108. Displays narrower than 4:3
    // add nothing.
    const double missing = std::max(0.75 * board_columns * width_by_height - board_columns, 0.0);
    // The number of added board columns is rounded to a multiple of eight.
    return static_cast<uint32_t>(std::lround(4.0 * std::lround(missing / 8) * screen_width / board_columns));
}

bool shows_bezel(const WindowSize& window, const Placement& placement) {
    return placement.bezel && placement.widen == 0 && is_wide(window);
}

Area picture_area(const WindowSize& window, const Placement& placement) {
    if (shows_bezel(window, placement)) return hole_area(window, *placement.bezel);
    if (placement.widen == 0) return middle_area(window, 4, 3);
    return middle_area(window, screen_width + 2 * placement.widen, screen_height);
}

Area bezel_area(const WindowSize& window, const BezelHole& bezel) {
    const double scale = bezel_scale(window, bezel);
    const double width = bezel.bezel_width * scale, height = bezel.bezel_height * scale;
    // Rounded like hole_area(), so that the picture fits the hole.
    const auto whole = [](double value) { return static_cast<int32_t>(std::lround(value)); };
    return {whole((window.width - width) / 2), whole((window.height - height) / 2), whole(width),
            whole(height)};
}

PlaceBlock place_block(const Area& place) {
    return {static_cast<float>(place.x), static_cast<float>(place.y), static_cast<float>(place.width),
            static_cast<float>(place.height)};
}

std::vector<Area> border_bars(const Area& area, int32_t thickness) {
    const auto [x, y, width, height] = area;
    // At most half of the shorter side, so that opposite bars cannot overlap.
    const int32_t t = std::min({thickness, width / 2, height / 2});
    if (t <= 0) return {};
    std::vector<Area> bars = {{x, y, width, t}, {x, y + height - t, width, t}};
    // The side bars leave out the corners, which the first two bars cover. In an area 50 high with
    // bars of 10, they are 30 high.
    if (const int32_t between = height - 2 * t; between > 0) {
        bars.push_back({x, y + t, t, between});
        bars.push_back({x + width - t, y + t, t, between});
    }
    return bars;
}

}  // namespace ivra
