// Draws translucent polygons on cards whose shaders cannot write to memory. The polygons are drawn again and
// again, and each time the farthest remaining fragment of each pixel is peeled off and blended.
#pragma once

#include <array>
#include <functional>

#include "host/render/hikaru/scene/blocks.h"
#include "host/render/owned.h"
#include "host/render/resizable_picture.h"

namespace ivra::hikaru {

class DepthPeeling {
public:
    explicit DepthPeeling(Drawing& drawing);

    void set_size(const SceneSize& size);

    // Calls `draw` for each layer, and blends the layers into the picture.
    void blend(HostTexture picture, const std::function<void()>& draw);

private:
    // `colour` is the picture with all layers so far. For each pixel, `last` holds the depth and order of the
    // fragment that was blended last.
    struct Blended {
        explicit Blended(Drawing& drawing)
            : colour(drawing, TexelFormat::Rgba32F), last(drawing, TexelFormat::Rgba32F) {}

        ResizablePicture colour, last;
    };

    // Peels off the next layer of fragments, and returns its occlusion query.
    uint32_t peel(HostTexture last, const std::function<void()>& draw);
    void blend_layer(HostTexture below, const Blended& from, const Blended& to);

    Drawing& drawing_;
    const Owned<HostProgram> blend_, show_;
    ResizablePicture layer_, info_, depth_;
    std::array<Blended, 2> blended_;
};

}  // namespace ivra::hikaru
