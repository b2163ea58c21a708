#include "host/render/pixel_picture.h"

#include <algorithm>
#include <array>
#include <vector>

namespace ivra {

void PixelPicture::take(std::shared_ptr<const BoardScene> scene) {
    scene_ = std::dynamic_pointer_cast<const PixelScene>(std::move(scene));
}

void PixelPicture::prepare(Drawing& drawing, const Progress&) {
    stretcher_.emplace(drawing);
}

void PixelPicture::release(Drawing& drawing) {
    drawing.forget_textures(std::array{pixels_.texture, finished_.texture});
    pixels_ = finished_ = {};
    stretcher_.reset();
}

PictureInfo PixelPicture::draw(Drawing& drawing, const PictureSettings& settings) {
    const uint32_t width = settings.width(), height = settings.height();
    if (finished_.width != width || finished_.height != height) {
        drawing.forget_textures({&finished_.texture, 1});
        finished_ = {drawing.make_picture(TexelFormat::Rgba8, width, height), width, height};
        drawing.begin_pass({.colour = {finished_.texture, Begin::Clear, {0, 0, 0, 1}}});
        drawing.end_pass();
    }
    if (!scene_) return finished_;
    upload(drawing);
    const auto left = static_cast<int32_t>(settings.scale * settings.widen);
    stretcher_->copy(pixels_, finished_.texture,
                     {left, 0, static_cast<int32_t>(width) - 2 * left, static_cast<int32_t>(height)});
    return finished_;
}

void PixelPicture::upload(Drawing& drawing) {
    const uint32_t width = scene_->width, height = scene_->height;
    if (pixels_.width != width || pixels_.height != height) {
        drawing.forget_textures({&pixels_.texture, 1});
        pixels_ = {drawing.make_picture(TexelFormat::Rgba8, width, height), width, height};
    }
    std::vector<uint32_t> from_bottom(size_t{width} * height);
    for (uint32_t row = 0; row < height; ++row)
        std::copy_n(&scene_->pixels[size_t{row} * width], width,
                    &from_bottom[size_t{height - 1 - row} * width]);
    drawing.write_texture(pixels_.texture, from_bottom.data());
}

}  // namespace ivra
