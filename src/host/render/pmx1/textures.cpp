#include "host/render/pmx1/textures.h"

#include <algorithm>
#include <vector>

namespace ivra::pmx1 {

namespace {

constexpr Wrap wraps[] = {Wrap::Repeat, Wrap::MirroredRepeat, Wrap::ClampToEdge};  // by TextureWrap

HostTexture make_texture(Drawing& drawing, const PmxImage& image) {
    std::vector<TextureLevel> levels;
    for (uint32_t i = 0; i < image.levels.size(); ++i)
        levels.push_back({.texels = image.levels[i].data(),
                          .width = std::max(1u, image.width >> i),
                          .height = std::max(1u, image.height >> i)});
    return drawing.make_texture(TexelFormat::Rgba8, levels);
}

}  // namespace

Textures::Textures(Drawing& drawing)
    : drawing_(drawing),
      black_(make_texture(drawing, {.width = 1, .height = 1, .levels = {{0, 0, 0, 255}}})) {}

Textures::~Textures() {
    forget_samplers();
    for (const auto& [key, texture] : textures_) drawing_.forget_textures({&texture, 1});
    drawing_.forget_textures({&black_, 1});
}

void Textures::take(const PmxScene& scene) {
    for (const uint32_t key : scene.deleted_images) drop(key);
    for (const auto& image : scene.new_images) {
        drop(image->key);
        textures_.emplace(image->key, make_texture(drawing_, *image));
    }
}

void Textures::drop(uint32_t key) {
    const auto found = textures_.find(key);
    if (found == textures_.end()) return;
    drawing_.forget_textures({&found->second, 1});
    textures_.erase(found);
}

HostTexture Textures::texture(uint32_t key) const {
    const auto found = textures_.find(key);
    return found == textures_.end() ? black_ : found->second;
}

HostSampler Textures::sampler(const Batch& batch) {
    const auto wrap_u = static_cast<size_t>(batch.wrap_u), wrap_v = static_cast<size_t>(batch.wrap_v);
    HostSampler& sampler =
        samplers_.at(wrap_u + 3 * wrap_v + 9 * size_t{batch.is_bilinear} + 18 * size_t{batch.is_mipmapped});
    if (sampler == HostSampler::None)
        sampler = drawing_.make_sampler({.wrap_s = wraps[wrap_u],
                                         .wrap_t = wraps[wrap_v],
                                         .filter = batch.is_bilinear ? Filter::Linear : Filter::Nearest,
                                         .nearest_level = batch.is_mipmapped,
                                         .anisotropy = batch.is_mipmapped ? anisotropy_ : 1});
    return sampler;
}

void Textures::set_anisotropy(uint32_t anisotropy) {
    if (anisotropy == anisotropy_) return;
    anisotropy_ = anisotropy;
    forget_samplers();
}

void Textures::forget_samplers() {
    for (const HostSampler sampler : samplers_) drawing_.forget_sampler(sampler);
    samplers_.fill(HostSampler::None);
}

}  // namespace ivra::pmx1
