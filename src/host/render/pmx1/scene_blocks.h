// The uniform blocks of the PMX1's shaders. host/shaders/pmx1.glsl declares the same blocks.
#pragma once

#include <array>
#include <cstdint>

#include "machine/pmx1/scene.h"

namespace ivra::pmx1 {

struct SceneBlock {
    std::array<float, 3> fog_colour{};
    float fog_density = 1;
    std::array<float, 3> vertex_fog_colour{};
    float nearest = 1;
    std::array<float, 2> pixels{};  // the picture's size in pixels of the chip
    float scale = 1;
    float unused = 0;
};

struct BatchBlock {
    uint32_t has_texture = 0, use_alpha = 0, ignore_texture_alpha = 0, add_offset = 0;
    uint32_t shading = 0, fog = 0;
    float lod_bias = 0;
    // Only for sorted batches:
    uint32_t order = 0;  // the number of sorted triangles before this batch
    uint32_t mode = 0;   // blending and depth test, encoded as in pmx1_sorted.glsl
    uint32_t tests_depth_later = 0;
    std::array<uint32_t, 2> unused{};

    bool operator==(const BatchBlock&) const = default;
};

SceneBlock scene_block(const PmxScene& scene, uint32_t scale, uint32_t widen);
BatchBlock batch_block(const Batch& batch);
uint32_t sorted_mode(const Batch& batch);

}  // namespace ivra::pmx1
