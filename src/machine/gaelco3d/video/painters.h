// Threads that draw polygons while the board continues to run. Each thread draws its own lines.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <vector>

#include "base/worker.h"
#include "machine/gaelco3d/video/frame_buffer.h"
#include "machine/gaelco3d/video/polygons.h"
#include "machine/gaelco3d/video/rasterizer.h"
#include "machine/gaelco3d/video/texture_roms.h"

namespace ivra::gaelco3d {

class Painters {
public:
    Painters(const TextureRoms& roms, FrameBuffer& frame, uint32_t threads);

    bool has_idle_thread() const;
    void draw(std::shared_ptr<const PolygonList> polygons, uint32_t field);
    // Each thread draws its remaining polygons, and then runs `job` for its own lines. Returns when all
    // threads are done.
    void finish(const std::function<void(LineShare)>& job = {});

private:
    struct Painter {
        LineShare lines;
        std::vector<std::shared_ptr<const PolygonList>> next;  // polygons that this thread has yet to draw
        std::unique_ptr<Worker> thread = std::make_unique<Worker>();
    };
    void start(Painter& painter, const std::function<void(LineShare)>& then = {});

    const TextureRoms& roms_;
    FrameBuffer& frame_;
    uint32_t field_ = 0;
    std::vector<Painter> painters_;
};

}  // namespace ivra::gaelco3d
