// The board's own drawing of a picture, pixel by pixel as the 3D chip does it, on threads of its own.
#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "base/worker.h"
#include "machine/pixel_scene.h"
#include "machine/rollext/scene.h"

namespace ivra::rollext {

class D3plusPainter {
public:
    explicit D3plusPainter(uint32_t threads = threads_here());
    static uint32_t threads_here();

    // While the board runs on, if no other picture is being drawn.
    void begin(const std::shared_ptr<const Scene>& scene);
    // Waits, and draws it first where that has not begun.
    std::shared_ptr<const PixelScene> picture_of(const std::shared_ptr<const Scene>& scene);

private:
    struct Colours {
        PaletteSnapshot of;
        std::vector<uint32_t> colours;
    };
    // A line each of the picture's. What is drawn late is mixed with what was there before all of that.
    struct Buffers {
        std::vector<double> depths = std::vector<double>(picture_columns * picture_rows);
        std::vector<double> unsorted_depths = depths;  // of those pieces that are not sorted
        std::vector<uint32_t> before_late = std::vector<uint32_t>(picture_columns * picture_rows);
    };
    class Share;

    void start(const std::shared_ptr<const Scene>& scene);
    void wait();

    std::vector<Colours> palettes_;  // of the scene
    Buffers buffers_;
    std::shared_ptr<const Scene> scene_;  // drawn, or being drawn
    std::shared_ptr<PixelScene> picture_;
    std::vector<std::unique_ptr<Worker>> threads_;
};

}  // namespace ivra::rollext
