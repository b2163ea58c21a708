#include "host/render/backdrop.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "base/bytes.h"

namespace ivra {

namespace {

constexpr uint32_t rows = 240;  // so that it looks the same whatever the picture's size

// As in backdrop.frag.
struct BackdropBlock {
    std::array<float, 2> window, share;
};

}  // namespace

Backdrop::Backdrop(Drawing& drawing)
    : drawing_(drawing),
      across_(drawing.make_program(
          {.name = "backdrop_across", .vertex = "whole_picture.vert", .fragment = "backdrop_blur.frag"})),
      down_(drawing.make_program({.name = "backdrop_down",
                                  .defines = "#define ALONG ivec2(0, 1)\n",
                                  .vertex = "whole_picture.vert",
                                  .fragment = "backdrop_blur.frag"})),
      show_(drawing.make_program(
          {.name = "backdrop", .vertex = "whole_picture.vert", .fragment = "backdrop.frag"})),
      smooth_(drawing.make_sampler({.filter = Filter::Linear})),
      block_(drawing.make_buffer(BufferUse::Blocks, sizeof(BackdropBlock))),
      shrink_(drawing) {}

Backdrop::~Backdrop() {
    if (kept_.texture != HostTexture::None) drawing_.forget_textures(std::array{kept_.texture, between_});
    for (const HostProgram program : {across_, down_, show_}) drawing_.forget_program(program);
    drawing_.forget_sampler(smooth_);
    drawing_.forget_buffer(block_);
}

void Backdrop::fit(const PictureInfo& picture) {
    const uint32_t columns = std::clamp(rows * picture.width / picture.height, 1U, 4 * rows);
    if (kept_.width == columns) return;
    if (kept_.texture != HostTexture::None) drawing_.forget_textures(std::array{kept_.texture, between_});
    kept_ = {drawing_.make_picture(TexelFormat::Rgba8, columns, rows), columns, rows};
    between_ = drawing_.make_picture(TexelFormat::Rgba8, columns, rows);
}

void Backdrop::blur(HostTexture from, HostProgram program, HostTexture to) {
    drawing_.begin_pass({.colour = {to, Begin::Anything}});
    drawing_.bind_texture(0, from, HostSampler::None);
    drawing_.draw({.program = program}, 0, 3);
    drawing_.end_pass();
}

void Backdrop::keep(const PictureInfo& picture) {
    is_empty_ = picture.texture == HostTexture::None || picture.width <= 1 || picture.height <= 1;
    if (is_empty_) return;
    fit(picture);
    shrink_.copy(picture, kept_.texture,
                 {0, 0, static_cast<int32_t>(kept_.width), static_cast<int32_t>(kept_.height)});
    blur(kept_.texture, across_, between_);
    blur(between_, down_, kept_.texture);
}

void Backdrop::prepare(const WindowSize& window) {
    if (is_empty_) return;
    const float width = static_cast<float>(window.width), height = static_cast<float>(window.height);
    const float picture_shape = static_cast<float>(kept_.width) / static_cast<float>(kept_.height);
    const float wider = width / height / picture_shape;  // than the picture
    const BackdropBlock block = {{width, height}, {std::min(wider, 1.0f), std::min(1 / wider, 1.0f)}};
    drawing_.write_buffer(block_, bytes_of(std::span(&block, 1)));
}

void Backdrop::draw() {
    if (is_empty_) return;
    drawing_.bind_block(0, block_, 0, sizeof(BackdropBlock));
    drawing_.bind_texture(0, kept_.texture, smooth_);
    drawing_.draw({.program = show_}, 0, 3);
}

}  // namespace ivra
