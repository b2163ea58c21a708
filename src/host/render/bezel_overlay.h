// A bezel on the graphics card.
#pragma once

#include "host/render/bezel.h"
#include "host/render/drawing.h"
#include "host/render/placement.h"

namespace ivra {

class BezelOverlay {
public:
    BezelOverlay(Drawing& drawing, const BezelPicture& bezel);
    ~BezelOverlay();
    BezelOverlay(const BezelOverlay&) = delete;
    BezelOverlay& operator=(const BezelOverlay&) = delete;

    void prepare(const WindowSize& window);  // before the window's pass
    void draw();                             // over all that the window shows

private:
    Drawing& drawing_;
    const BezelHole hole_;
    const HostProgram program_;
    const HostTexture texture_;
    const HostSampler smooth_;
    const HostBuffer block_;
    Area place_;
};

}  // namespace ivra
