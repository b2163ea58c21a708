// What the window shows while a game is prepared: its title and a progress bar, as grey rectangles on black.
#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

#include "host/render/drawing.h"

namespace ivra {

struct GreyArea {
    Area area;
    float grey = 0;  // 0 black, 1 white

    bool operator==(const GreyArea&) const = default;
};

// Later areas lie over earlier ones. `place` is where the picture, 640 by 480, goes in the window.
std::vector<GreyArea> loading_picture(std::string_view title, uint32_t done, uint32_t total,
                                      const Area& place);

}  // namespace ivra
