// Draws the board's finished picture as a Composition says.
#pragma once

#include "host/render/board_picture.h"
#include "host/render/drawing.h"
#include "host/render/hikaru/composition.h"
#include "host/render/hikaru/layers.h"

namespace ivra::hikaru {

class Composer {
public:
    explicit Composer(Drawing& drawing);
    ~Composer();
    Composer(const Composer&) = delete;
    Composer& operator=(const Composer&) = delete;

    // All pictures have the composition's size.
    PictureInfo compose(const Composition& composition, HostTexture list, const Layers& layers);

private:
    Drawing& drawing_;
    const HostProgram program_;
    const HostBuffer block_;
    PictureInfo finished_;
};

}  // namespace ivra::hikaru
