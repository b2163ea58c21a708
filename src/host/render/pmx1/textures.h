// The PMX1's textures and samplers on the graphics card.
#pragma once

#include <array>
#include <cstdint>
#include <unordered_map>

#include "host/render/owned.h"
#include "machine/pmx1/scene.h"

namespace ivra::pmx1 {

class Textures {
public:
    explicit Textures(Drawing& drawing);

    void take(const PmxScene& scene);  // removes the scene's deleted images, then adds its new images

    HostTexture texture(uint32_t key) const;  // black for an unknown key
    HostSampler sampler(const Batch& batch);
    void set_anisotropy(uint32_t anisotropy);

private:
    Drawing& drawing_;
    const Owned<HostTexture> black_;
    std::unordered_map<uint32_t, Owned<HostTexture>> textures_;
    std::array<Owned<HostSampler>, 36> samplers_;  // for all combinations of wrapping, filter and mipmaps
    uint32_t anisotropy_ = 1;
};

}  // namespace ivra::pmx1
