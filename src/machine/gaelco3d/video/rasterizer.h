// Draws polygons in the same way as the board: only in every second line, and two pixels at a time.
#pragma once

#include "machine/gaelco3d/video/frame_buffer.h"
#include "machine/gaelco3d/video/polygons.h"
#include "machine/gaelco3d/video/texture_roms.h"

namespace ivra::gaelco3d {

// One thread's share of the picture. The threads take pairs of lines in turn: with three threads, thread 0
// draws lines 0, 1, 6, 7, 12, 13 and so on.
struct LineShare {
    int32_t number = 0, shares = 1;  // the thread's number, and how many threads there are

    template <class Function>
    void for_each(uint32_t field, int32_t first, int32_t end, Function function) const {
        const int32_t own = 2 * number + static_cast<int32_t>(field), distance = 2 * shares;
        const int32_t beyond = (first - own) % distance;
        for (int32_t line = first + (beyond > 0 ? distance : 0) - beyond; line < end; line += distance)
            function(line);
    }
};

void draw_polygons(const PolygonList& list, const TextureRoms& roms, uint32_t field, LineShare share,
                   FrameBuffer& target);

}  // namespace ivra::gaelco3d
