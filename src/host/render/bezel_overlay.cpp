/*
 * Blends a bezel over the picture already in the window. prepare() computes the bezel's place from
 * the window and the hole, and draw() uses that place for its viewport, so prepare() must come
 * first.
 */
#include "host/render/bezel_overlay.h"

#include "base/bytes.h"
#include "host/render/whole_picture.h"

namespace ivra {

BezelOverlay::BezelOverlay(Drawing& drawing, const BezelPicture& bezel)
    : drawing_(drawing),
      hole_(bezel.hole),
      program_(whole_picture_program(drawing, "bezel", "bezel.frag")),
      texture_(drawing, make_texture(drawing, bezel.image)),
      smooth_(drawing, drawing.make_sampler({.filter = Filter::Trilinear})),
      block_(drawing, drawing.make_buffer(BufferUse::Blocks, sizeof(PlaceBlock))) {}

void BezelOverlay::prepare(const WindowSize& window) {
    place_ = bezel_area(window, hole_);
    drawing_.write_buffer(block_, bytes_of(place_block(place_)));
}

void BezelOverlay::draw() {
    // Alpha 0 keeps the game's picture and alpha 1 hides it; 0.25 mixes a quarter bezel with three
    // quarters picture.
    constexpr Blending over = {Factor::SourceAlpha, Factor::OneMinusSourceAlpha, Factor::SourceAlpha,
                               Factor::OneMinusSourceAlpha};
    drawing_.set_viewport(place_);
    drawing_.bind_uniform_block(0, block_, 0, sizeof(PlaceBlock));
    drawing_.bind_texture(0, texture_, smooth_);
    drawing_.draw({.program = program_, .blending = over}, 0, 3);
}

}  // namespace ivra
