// Where the game's picture and its bezel go in the window. Areas are in pixels from the window's top left.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <vector>

#include "host/render/drawing.h"

namespace ivra {

struct WindowSize {
    uint32_t width = 0, height = 0;

    bool operator==(const WindowSize&) const = default;
};

// The hole in a bezel that shows the game's picture.
struct BezelHole {
    double left = 0, top = 0, width = 0, height = 0;  // as fractions of the bezel's size
    double bezel_width = 0, bezel_height = 0;         // the bezel's size in pixels

    bool operator==(const BezelHole&) const = default;
};

struct Placement {
    uint32_t widen = 0;              // columns added on each side of a 640 by 480 picture
    std::optional<BezelHole> bezel;  // not shown if the picture is widened

    bool operator==(const Placement&) const = default;
};

// Returns how many columns to add on each side of a board's picture so that it fills a display with this
// aspect ratio. The result is in columns of a 640 by 480 picture, even if `board_columns` is not 640.
uint32_t widening(uint32_t board_columns, double width_by_height);

// True if there is a bezel and room for it. There is no room if the window is not wider than 4:3, or if the
// picture is widened.
bool shows_bezel(const WindowSize& window, const Placement& placement);

// Where the game's picture goes.
Area picture_area(const WindowSize& window, const Placement& placement);

// Where the whole bezel goes, as large as the window allows.
Area bezel_area(const WindowSize& window, const BezelHole& bezel);

// An area as the shaders' uniform block Place stores it: x, y, width, height.
using PlaceBlock = std::array<float, 4>;
PlaceBlock place_block(const Area& place);

// Returns a border that lies just inside an area's edges. It consists of four bars, or fewer if the area is
// too small.
std::vector<Area> border_bars(const Area& area, int32_t thickness);

}  // namespace ivra
