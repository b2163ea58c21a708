/*
 * Keeps card copies of a scene's images under their keys, and makes samplers when a batch first
 * needs them. A scene must pass through take before its batches look up their textures, or they
 * get black or outdated ones.
 */
#include "host/render/pmx1/textures.h"

#include <algorithm>
#include <vector>

namespace ivra::pmx1 {

namespace {

constexpr Wrap wraps[] = {Wrap::Repeat, Wrap::MirroredRepeat, Wrap::ClampToEdge};  // indexed by TextureWrap

Owned<HostTexture> make_texture(Drawing& drawing, const PmxImage& image) {
    std::vector<TextureLevel> levels;
    // Each level halves both sides, but no side falls below 1: an 8 x 2 image has levels of 8 x 2,
    // 4 x 1, 2 x 1 and 1 x 1.
    for (uint32_t i = 0; i < image.levels.size(); ++i)
        levels.push_back({.texels = image.levels[i].data(),
                          .width = std::max(1u, image.width >> i),
                          .height = std::max(1u, image.height >> i)});
    return {drawing, drawing.make_texture(TexelFormat::Rgba8, levels)};
}

}  // namespace

Textures::Textures(Drawing& drawing)
    : drawing_(drawing),
      black_(make_texture(drawing, {.width = 1, .height = 1, .levels = {{0, 0, 0, 255}}})) {}

void Textures::take(const PmxScene& scene) {
    // Deletions come first, so that an image deleted and sent again under the same key in one
    // scene is kept.
    for (const uint32_t key : scene.deleted_images) textures_.erase(key);
    for (const auto& image : scene.new_images)
        textures_.insert_or_assign(image->key, make_texture(drawing_, *image));
}

HostTexture Textures::texture(uint32_t key) const {
    const auto found = textures_.find(key);
    return found == textures_.end() ? black_ : found->second;
}

HostSampler Textures::sampler(const Batch& batch) {
    const auto wrap_u = static_cast<size_t>(batch.wrap_u), wrap_v = static_cast<size_t>(batch.wrap_v);
    // For example, wrap_u 2, wrap_v 1, bilinear and no mipmaps give 2 + 3 + 9 = 14; the largest
    // index is 35.
    Owned<HostSampler>& sampler =
        samplers_.at(wrap_u + 3 * wrap_v + 9 * size_t{batch.is_bilinear} + 18 * size_t{batch.is_mipmapped});
    if (sampler != HostSampler::None) return sampler;
    const SamplerDesc desc = {.wrap_s = wraps[wrap_u],
                              .wrap_t = wraps[wrap_v],
                              .filter = batch.is_bilinear ? Filter::Linear : Filter::Nearest,
                              .nearest_level = batch.is_mipmapped,
                              .anisotropy = batch.is_mipmapped ? anisotropy_ : 1};
    sampler = {drawing_, drawing_.make_sampler(desc)};
    return sampler;
}

void Textures::set_anisotropy(uint32_t anisotropy) {
    if (anisotropy == anisotropy_) return;
    anisotropy_ = anisotropy;
    // The next call of sampler makes them again with the new value.
    for (auto& sampler : samplers_) sampler.reset();
}

}  // namespace ivra::pmx1
