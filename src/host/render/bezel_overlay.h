// Draws a bezel over the window's picture.
#pragma once

#include "host/render/bezel.h"
#include "host/render/owned.h"
#include "host/render/placement.h"

namespace ivra {

class BezelOverlay {
public:
    BezelOverlay(Drawing& drawing, const BezelPicture& bezel);

    void prepare(const WindowSize& window);  // call this before the window's pass
    void draw();

private:
    Drawing& drawing_;
    const BezelHole hole_;
    const Owned<HostProgram> program_;
    const Owned<HostTexture> texture_;
    const Owned<HostSampler> smooth_;
    const Owned<HostBuffer> block_;
    Area place_;
};

}  // namespace ivra
