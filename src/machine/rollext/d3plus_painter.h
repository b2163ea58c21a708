// Draws the board's own pictures, pixel by pixel as the 3D chip does, on threads of its own.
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

    // Starts to draw a picture and returns at once. Does nothing while another picture is being drawn.
    void begin(const std::shared_ptr<const Scene>& scene);
    // Returns the finished picture, and waits for it if necessary. Starts to draw it if begin() has not done
    // so.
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
