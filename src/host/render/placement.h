// Where things go in the window. Areas are in the window's pixels, and their rows count from the top.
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

// The hole of a bezel, in which the game's picture is seen.
struct BezelHole {
    double left = 0, top = 0, width = 0, height = 0;  // fractions of the bezel
    double bezel_width = 0, bezel_height = 0;         // pixels

    bool operator==(const BezelHole&) const = default;
};

struct Placement {
    uint32_t widen = 0;              // columns added on each side of a picture that is 640 wide
    std::optional<BezelHole> bezel;  // not shown if the picture is widened

    bool operator==(const Placement&) const = default;
};

// Returns how many columns to add on each side so that a board's picture fills a display with this aspect
// ratio. The result is for a picture that is 640 wide, whatever the width of the board's picture.
uint32_t widening(uint32_t board_columns, double width_by_height);

// True if the bezel can be seen: only a window wider than 4:3 has room for it.
bool shows_bezel(const WindowSize& window, const Placement& placement);

// Where the game's picture goes.
Area picture_area(const WindowSize& window, const Placement& placement);

// Where the whole bezel goes, as large as the window allows.
Area bezel_area(const WindowSize& window, const BezelHole& bezel);

// An area for the shaders' uniform block Place: its corner, then its size.
using PlaceBlock = std::array<float, 4>;
PlaceBlock place_block(const Area& place);

// The four bars of a border within an area's edges; fewer if the area is too small for them.
std::vector<Area> border_bars(const Area& area, int32_t thickness);

}  // namespace ivra
