// Translucent polygons where shaders cannot store anything: they are drawn again and again, and each time the
// farthest fragment that is left at a pixel is peeled off and blended.
#pragma once

#include <array>
#include <functional>

#include "host/render/drawing.h"
#include "host/render/hikaru/scene_blocks.h"

namespace ivra::hikaru {

class DepthPeeling {
public:
    explicit DepthPeeling(Drawing& drawing);
    ~DepthPeeling();
    DepthPeeling(const DepthPeeling&) = delete;
    DepthPeeling& operator=(const DepthPeeling&) = delete;

    void set_size(const SceneSize& size);

    // Blends what `draw` draws into the picture.
    void blend(HostTexture picture, const std::function<void()>& draw);

private:
    // What the layers so far made of the picture, and the last fragment of each pixel.
    struct Blended {
        HostTexture colour = HostTexture::None, last = HostTexture::None;
    };

    void forget_pictures();
    uint32_t peel(HostTexture last, const std::function<void()>& draw);  // the count of what was drawn
    void blend_layer(HostTexture below, const Blended& from, const Blended& to);

    Drawing& drawing_;
    HostProgram blend_ = HostProgram::None, show_ = HostProgram::None;
    HostTexture layer_ = HostTexture::None, info_ = HostTexture::None, depth_ = HostTexture::None;
    std::array<Blended, 2> blended_;
};

}  // namespace ivra::hikaru
