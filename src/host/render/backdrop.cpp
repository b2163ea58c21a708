/*
 * Keeps a small blurred copy of a picture and stretches it over the window. keep() shrinks the
 * picture, then blurs it in two passes. prepare() works out which share of the copy fits the
 * window's shape, and draw() uses that block. prepare() writes a buffer, so it must run outside a
 * pass, and after keep(), whose copy gives the shape.
 */
#include "host/render/backdrop.h"

#include <algorithm>
#include <array>

#include "base/bytes.h"
#include "host/render/areas.h"
#include "host/render/whole_picture.h"

namespace ivra {

namespace {

// The height of the blurred copy. It is always the same, so that all pictures are blurred equally.
constexpr uint32_t rows = 240;

// The uniform block of backdrop.frag.
struct BackdropBlock {
    std::array<float, 2> window, share;
};

}  // namespace

// Both blur programs come from one shader; the define gives the second its vertical direction.
Backdrop::Backdrop(Drawing& drawing)
    : drawing_(drawing),
      across_(whole_picture_program(drawing, "backdrop_across", "backdrop_blur.frag")),
      down_(whole_picture_program(drawing, "backdrop_down", "backdrop_blur.frag",
                                  "#define ALONG ivec2(0, 1)\n")),
      show_(whole_picture_program(drawing, "backdrop", "backdrop.frag")),
      smooth_(drawing, drawing.make_sampler({.filter = Filter::Linear})),
      block_(drawing, drawing.make_buffer(BufferUse::Blocks, sizeof(BackdropBlock))),
      shrink_(drawing),
      kept_(drawing, TexelFormat::Rgba8),
      between_(drawing, TexelFormat::Rgba8) {}

void Backdrop::blur(HostTexture from, HostProgram program, HostTexture to) {
    drawing_.begin_pass({.colour = {to, LoadOp::DontCare}});
    drawing_.bind_texture(0, from, HostSampler::None);
    drawing_.draw({.program = program}, 0, 3);
    drawing_.end_pass();
}

void Backdrop::keep(const PictureInfo& picture) {
    // This also keeps a height of 0 out of the division below.
    is_empty_ = picture.texture == HostTexture::None || picture.width <= 1 || picture.height <= 1;
    if (is_empty_) return;
    // Keeps the picture's shape: 640 by 480 gives 240 * 640 / 480 = 320 columns. Very wide
    // pictures stop at 960.
    const uint32_t columns = std::clamp(rows * picture.width / picture.height, 1U, 4 * rows);
    kept_.set_size(columns, rows);
    between_.set_size(columns, rows);
    shrink_.copy(picture, kept_, whole_area(columns, rows));
    // The blur goes through between_ because a pass cannot safely read the picture it draws into.
    blur(kept_, across_, between_);
    blur(between_, down_, kept_);
}

void Backdrop::prepare(const WindowSize& window) {
    if (is_empty_) return;
    const float width = static_cast<float>(window.width), height = static_cast<float>(window.height);
    const float picture_shape = static_cast<float>(kept_.info().width) / static_cast<float>(rows);
    // The window's aspect ratio divided by the picture's.
    const float wider = width / height / picture_shape;
    // Neither share exceeds 1. A 16:9 window and a 4:3 picture give wider = 1.33, so the shares
    // are 1 and 0.75.
    const BackdropBlock block = {{width, height}, {std::min(wider, 1.0f), std::min(1 / wider, 1.0f)}};
    drawing_.write_buffer(block_, bytes_of(std::span(&block, 1)));
}

void Backdrop::draw() {
    if (is_empty_) return;
    drawing_.bind_uniform_block(0, block_, 0, sizeof(BackdropBlock));
    drawing_.bind_texture(0, kept_, smooth_);
    drawing_.draw({.program = show_}, 0, 3);
}

}  // namespace ivra
