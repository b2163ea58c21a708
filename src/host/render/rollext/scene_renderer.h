// Draws the 3D chip's pictures at the host's scale. The card finds at each pixel what the chip would find
// there.
//
// First come all pieces that are drawn at once, then the late ones, which are mixed with what was there
// before any of them, then panels, which leave alone what they lie on.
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

    // The memories on the card, and of which snapshots they are.
    const Owned<HostTexture> palette_texture_, table_texture_;
    Owned<HostTexture> sheet_texture_;
    std::shared_ptr<const ZeroedVector<uint8_t>> sheet_;
    std::vector<PaletteSnapshot> palettes_;
    std::vector<TableSnapshot> tables_;

    // As large as the finished picture.
    ResizablePicture picture_, before_late_, depths_, unsorted_depths_;
};

}  // namespace ivra::rollext
