// Draws pictures pixel by pixel, as the 3D chip does. Several threads share the work.
#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "base/worker.h"
#include "machine/pixel_scene.h"
#include "machine/rollext/picture_strip.h"
#include "machine/rollext/scene.h"

namespace ivra::rollext {

class D3plusPainter {
public:
    explicit D3plusPainter(uint32_t threads = painting_threads_here());

    // Starts drawing a picture and returns at once. No-op if another picture is still being drawn.
    void begin(const std::shared_ptr<const Scene>& scene);
    // Draws the picture, unless begin() has already started it. Waits until the picture is finished, and
    // returns it.
    std::shared_ptr<const PixelScene> picture_of(const std::shared_ptr<const Scene>& scene);

private:
    // The painters take the picture's strips in turn.
    struct Painter {
        std::unique_ptr<PictureStrip> strip = std::make_unique<PictureStrip>();
        std::unique_ptr<Worker> thread = std::make_unique<Worker>();
    };

    void start(const std::shared_ptr<const Scene>& scene);
    void wait();

    PaintedScene painted_;  // the scene that is being drawn, or was drawn last
    std::shared_ptr<PixelScene> picture_;
    std::vector<Painter> painters_;
};

}  // namespace ivra::rollext
