// The picture that the window shows while a game loads: the game's title and a progress bar, made of grey
// rectangles on black.
#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

#include "host/render/drawing.h"

namespace ivra {

struct GreyArea {
    Area area;
    float grey = 0;  // from 0 (black) to 1 (white)

    bool operator==(const GreyArea&) const = default;
};

// Draw the returned areas in order, because later areas cover earlier ones. `place` is the picture's area in
// the window.
std::vector<GreyArea> loading_picture(std::string_view title, uint32_t done, uint32_t total,
                                      const Area& place);

}  // namespace ivra
