// A picture that the board has drawn itself. The screen stretches it to the shape of a 640 by 480 picture.
#pragma once

#include <cstdint>
#include <vector>

#include "machine/board.h"

namespace ivra {

struct PixelScene : BoardScene {
    uint32_t width = 0, height = 0;
    std::vector<uint32_t> pixels;  // red in the lowest byte, then green and blue; the top row first
};

}  // namespace ivra
