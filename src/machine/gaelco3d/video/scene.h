// What the graphics card draws for a frame.
#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "machine/board.h"
#include "machine/gaelco3d/video/polygons.h"
#include "machine/gaelco3d/video/texture_roms.h"

namespace ivra::gaelco3d {

struct Scene : BoardScene {
    PolygonList polygons;
    std::shared_ptr<const TextureRoms> roms;
    std::shared_ptr<const std::vector<uint16_t>> palette;  // a new object only if the palette has changed
    uint32_t field = 0;                                    // 0 for the even lines, 1 for the odd lines
    // True if the picture combines the fields of two frames: this frame draws only the lines of `field`, and
    // the previous frame's lines stay in between. If false, this frame draws all lines.
    bool both_fields = true;
    // True if the polygons reach into the sides of a widened picture. If false, the sides are black.
    bool has_wide_models = false;
};

}  // namespace ivra::gaelco3d
