/*
 * Translates scenes and batches into the numbers that the shaders read. The scene's block holds
 * for all its batches, while each batch's block is compared with the one before it, so equal
 * batches must give equal blocks.
 */
#include "host/render/pmx1/scene_blocks.h"

namespace ivra::pmx1 {

namespace {

std::array<float, 3> channels(const Colour& colour) {
    return {static_cast<float>(colour.red) / 255, static_cast<float>(colour.green) / 255,
            static_cast<float>(colour.blue) / 255};
}

}  // namespace

SceneBlock scene_block(const PmxScene& scene, uint32_t scale, uint32_t widen) {
    return {.fog_colour = channels(scene.fog_colour),
            .fog_density = scene.fog_density,
            .vertex_fog_colour = channels(scene.vertex_fog_colour),
            .nearest = scene.nearest,
            .pixels = {static_cast<float>(screen_width + 2 * widen), static_cast<float>(screen_height)},
            .scale = static_cast<float>(scale)};
}

// Leaves the fields for sorted batches at 0; prepare_draws() fills them in.
BatchBlock batch_block(const Batch& batch) {
    return {.has_texture = batch.image != 0,
            .use_alpha = batch.use_alpha,
            .ignore_texture_alpha = batch.ignore_texture_alpha,
            .add_offset = batch.add_offset,
            .shading = static_cast<uint32_t>(batch.shading),
            .fog = static_cast<uint32_t>(batch.fog),
            .lod_bias = batch.lod_bias};
}

// Source 4, target 5, comparison 3 and depth writing give 4 + 40 + 192 + 512 = 748. The bit
// positions must match the shader's.
uint32_t sorted_mode(const Batch& batch) {
    return static_cast<uint32_t>(batch.source) | static_cast<uint32_t>(batch.target) << 3 |
           static_cast<uint32_t>(batch.depth_compare) << 6 | uint32_t{batch.depth_write} << 9;
}

}  // namespace ivra::pmx1
