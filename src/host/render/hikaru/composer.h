// Draws the board's finished picture, as described by a Composition.
#pragma once

#include "host/render/hikaru/composition.h"
#include "host/render/hikaru/layers.h"
#include "host/render/owned.h"
#include "host/render/resizable_picture.h"

namespace ivra::hikaru {

class Composer {
public:
    explicit Composer(Drawing& drawing);

    // `list` is the display list's picture, and must have the composition's size. The returned picture has
    // the same size.
    PictureInfo compose(const Composition& composition, HostTexture list, const Layers& layers);

private:
    Drawing& drawing_;
    const Owned<HostProgram> program_;
    const Owned<HostBuffer> block_;
    ResizablePicture finished_;
};

}  // namespace ivra::hikaru
