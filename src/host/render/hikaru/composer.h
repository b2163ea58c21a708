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

    // The display list's picture `list` and the returned picture have the composition's size.
    PictureInfo compose(const Composition& composition, HostTexture list, const Layers& layers);

private:
    Drawing& drawing_;
    const Owned<HostProgram> program_;
    const Owned<HostBuffer> block_;
    ResizablePicture finished_;
};

}  // namespace ivra::hikaru
