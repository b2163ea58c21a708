/*
 * Shrinks the game's picture in two steps, makes the glow from both small copies, and draws it in
 * the bands around the picture. prepare() runs three passes of its own and leaves its results in
 * block_ and sides_. draw() reads both and begins no pass, so it needs an earlier prepare() with
 * the same place and window, and an open pass for the window.
 */
#include "host/render/side_glow.h"

#include <array>

#include "base/bytes.h"
#include "host/render/areas.h"
#include "host/render/whole_picture.h"

namespace ivra {

namespace {

constexpr float sides_width = 384, sides_height = 216;

// The uniform block of glow.glsl.
struct GlowBlock {
    // The order must match the shader's block. The four floats come first, so the two pairs follow
    // at bytes 16 and 24 without padding.
    std::array<float, 4> picture;
    std::array<float, 2> band, window;
};

}  // namespace

SideGlow::SideGlow(Drawing& drawing)
    : drawing_(drawing),
      near_means_(whole_picture_program(drawing, "glow_near", "glow_means.frag")),
      far_means_(
          whole_picture_program(drawing, "glow_far", "glow_means.frag", "#define GRID ivec2(20, 15)\n")),
      sides_program_(whole_picture_program(drawing, "glow_sides", "glow_sides.frag")),
      show_program_(whole_picture_program(drawing, "glow_show", "glow_show.frag")),
      near_(drawing, drawing.make_picture(TexelFormat::Rgba8, 40, 30)),
      far_(drawing, drawing.make_picture(TexelFormat::Rgba8, 20, 15)),
      sides_(drawing, drawing.make_picture(TexelFormat::Rgba8, static_cast<uint32_t>(sides_width),
                                           static_cast<uint32_t>(sides_height))),
      smooth_(drawing, drawing.make_sampler({.filter = Filter::Linear})),
      block_(drawing, drawing.make_buffer(BufferUse::Blocks, sizeof(GlowBlock))) {}

void SideGlow::draw_picture(HostTexture target, HostProgram program, HostTexture from) {
    // The old contents need not be loaded, because the draw covers the whole target.
    drawing_.begin_pass({.colour = {target, LoadOp::DontCare}});
    drawing_.bind_texture(0, from, smooth_);
    drawing_.draw({.program = program}, 0, 3);
    drawing_.end_pass();
}

void SideGlow::prepare(const PictureInfo& picture, const Area& place, const WindowSize& window) {
    // Scales window pixels to texels of sides_. In a 1920 x 1080 window, both factors are 0.2, so
    // a picture at x = 240 that is 1440 wide starts at texel 48 and is 288 wide.
    const float across = sides_width / static_cast<float>(window.width);
    const float down = sides_height / static_cast<float>(window.height);
    const float left = static_cast<float>(place.x) * across;
    // Area counts y from the top, but the block needs the distance from the bottom. The height
    // becomes signed first, so that a picture reaching below the window gives a negative number
    // and does not wrap around.
    const float bottom =
        static_cast<float>(static_cast<int32_t>(window.height) - place.y - place.height) * down;
    const GlowBlock block = {
        {left, bottom, static_cast<float>(place.width) * across, static_cast<float>(place.height) * down},
        {left, bottom},
        {static_cast<float>(window.width), static_cast<float>(window.height)}};
    drawing_.write_buffer(block_, bytes_of(std::span(&block, 1)));

    draw_picture(near_, near_means_, picture.texture);
    draw_picture(far_, far_means_, near_);
    drawing_.bind_uniform_block(0, block_, 0, sizeof(GlowBlock));
    // draw_picture() only binds texture 0, so the second texture is bound here.
    drawing_.bind_texture(1, far_, smooth_);
    draw_picture(sides_, sides_program_, near_);
}

void SideGlow::draw(const Area& place, const WindowSize& window) {
    const auto width = static_cast<int32_t>(window.width), height = static_cast<int32_t>(window.height);
    const int32_t right = place.x + place.width, bottom = place.y + place.height;
    // The left and right bands have the window's full height, and the other two only fill the gap
    // between them, so no pixel is drawn twice.
    const Area bands[] = {{0, 0, place.x, height},
                          {right, 0, width - right, height},
                          {place.x, 0, place.width, place.y},
                          {place.x, bottom, place.width, height - bottom}};
    drawing_.bind_uniform_block(0, block_, 0, sizeof(GlowBlock));
    drawing_.bind_texture(0, sides_, smooth_);
    for (const Area& band : bands) {
        if (is_empty(band)) continue;
        drawing_.set_scissor(band);
        drawing_.draw({.program = show_program_}, 0, 3);
    }
    // Later draws must not be confined to the last band.
    drawing_.set_scissor({});
}

}  // namespace ivra
