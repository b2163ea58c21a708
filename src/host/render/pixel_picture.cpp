/*
 * Copies the newest scene's pixels into a texture and scales that texture into the finished
 * picture. take() just stores the scene, and draw() uploads it again for each picture, whether it
 * changed or not. Everything on the graphics card lives in card_, so prepare() must run before
 * draw(), while release() drops card_ and keeps the scene.
 */
#include "host/render/pixel_picture.h"

#include <algorithm>
#include <vector>

namespace ivra {

void PixelPicture::take(std::shared_ptr<const BoardScene> scene) {
    scene_ = std::static_pointer_cast<const PixelScene>(std::move(scene));
}

void PixelPicture::prepare(Drawing& drawing, const Progress&) {
    card_.emplace(drawing);
}

void PixelPicture::release(Drawing&) {
    card_.reset();
}

PictureInfo PixelPicture::draw(Drawing& drawing, const PictureSettings& settings) {
    const uint32_t width = settings.width(), height = settings.height();
    if (card_->finished.set_size(width, height)) {
        drawing.begin_pass({.colour = {card_->finished, LoadOp::Clear, {0, 0, 0, 1}}});
        drawing.end_pass();
    }
    if (!scene_) return card_->finished.info();
    upload(drawing);
    // Widening is in columns of the unscaled picture: a widening of 108 at scale 3 leaves 324
    // columns free on each side.
    const auto left = static_cast<int32_t>(settings.scale * settings.widen);
    card_->scaler.copy(card_->pixels.info(), card_->finished,
                       {left, 0, static_cast<int32_t>(width) - 2 * left, static_cast<int32_t>(height)});
    return card_->finished.info();
}

void PixelPicture::upload(Drawing& drawing) {
    const uint32_t width = scene_->width, height = scene_->height;
    card_->pixels.set_size(width, height);
    std::vector<uint32_t> from_bottom(size_t{width} * height);
    // Turns the picture upside down: of 480 rows, row 0 goes to row 479.
    for (uint32_t row = 0; row < height; ++row)
        std::copy_n(&scene_->pixels[size_t{row} * width], width,
                    &from_bottom[size_t{height - 1 - row} * width]);
    drawing.write_texture(card_->pixels, from_bottom.data());
}

}  // namespace ivra
