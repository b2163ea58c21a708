// The images of a PMX1's scenes on the graphics card, and how batches see them.
#pragma once

#include <array>
#include <cstdint>
#include <unordered_map>

#include "host/render/drawing.h"
#include "machine/pmx1/scene.h"

namespace ivra::pmx1 {

class Textures {
public:
    explicit Textures(Drawing& drawing);
    ~Textures();
    Textures(const Textures&) = delete;
    Textures& operator=(const Textures&) = delete;

    void take(const PmxScene& scene);  // what it deletes and brings

    HostTexture texture(uint32_t key) const;  // black for a key that is not held
    HostSampler sampler(const Batch& batch);
    void set_anisotropy(uint32_t anisotropy);

private:
    void drop(uint32_t key);
    void forget_samplers();

    Drawing& drawing_;
    const HostTexture black_;
    std::unordered_map<uint32_t, HostTexture> textures_;
    std::array<HostSampler, 36> samplers_{};  // both wraps, filtering, levels
    uint32_t anisotropy_ = 1;
};

}  // namespace ivra::pmx1
