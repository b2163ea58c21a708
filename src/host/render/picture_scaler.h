// Draws a finished picture at any size. Pixels stay sharp when the picture is enlarged, and are averaged when
// it is shrunk.
#pragma once

#include "host/render/board_picture.h"
#include "host/render/owned.h"
#include "host/render/placement.h"

namespace ivra {

class PictureScaler {
public:
    explicit PictureScaler(Drawing& drawing);

    // Draws the picture at `place`. The rest of the window becomes black.
    void show(const PictureInfo& picture, const Area& place, const WindowSize& window);
    // Draws the picture into the area `place` of the picture `to`. The rest of `to` does not change.
    void copy(const PictureInfo& from, HostTexture to, const Area& place);

private:
    void draw(HostProgram program, const PictureInfo& picture);

    Drawing& drawing_;
    const Owned<HostProgram> to_window_, to_picture_;
    const Owned<HostBuffer> block_;
};

}  // namespace ivra
