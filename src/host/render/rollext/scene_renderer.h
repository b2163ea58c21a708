// Draws the 3D chip's pictures at the scale that the player chose. At each pixel, the card computes what the
// chip would show there.
//
// Pieces are drawn in three steps:
//     1. Early pieces.
//     2. Late pieces, which are translucent. Only early pieces show through them.
//     3. Panels, which are flat and translucent. They don't cover pixels that have almost the same depth.
#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "host/render/board_picture.h"
#include "host/render/owned.h"
#include "host/render/resizable_picture.h"
#include "host/render/rollext/triangles.h"
#include "machine/rollext/scene.h"

namespace ivra::rollext {

class SceneRenderer {
public:
    explicit SceneRenderer(Drawing& drawing);

    void draw(const Scene& scene, const PictureSettings& settings);
    PictureInfo picture() const { return picture_.info(); }
    void forget_pictures();

private:
    void take_memories(const Scene& scene);
    void draw_early(const Triangles& triangles);
    void draw_late(const Triangles& triangles);
    void draw_panels(const Triangles& triangles);
    Pipeline depth_alone() const;
    void draw_ranges(const Triangles& triangles, DrawKind kind, const Pipeline& pipeline);

    Drawing& drawing_;
    const Owned<HostProgram> program_, late_program_, panels_program_;
    const Owned<HostBuffer> vertices_, block_;

    // Copies of the chip's memories on the graphics card, and the snapshots from which the copies were made.
    const Owned<HostTexture> palette_texture_, table_texture_;
    Owned<HostTexture> sheet_texture_;
    std::shared_ptr<const ZeroedVector<uint8_t>> sheet_;
    std::vector<PaletteSnapshot> palettes_;
    std::vector<TableSnapshot> tables_;

    // All four have the finished picture's size.
    ResizablePicture picture_, before_late_, depths_, untested_depths_;
};

}  // namespace ivra::rollext
