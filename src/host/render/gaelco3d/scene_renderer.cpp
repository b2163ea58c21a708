/*
 * Draws scenes on the card in two steps. draw() uploads changed ROMs and palettes, cuts the
 * polygons into triangles and draws them into shown_ and see_through_, which hold pairs of
 * integers instead of colours. picture() then computes the colours from these, the texels and the
 * palette. The integer pictures last from one scene to the next and are cleared only when the size
 * changes. picture() needs an earlier draw(), which creates the texture of texels and fills the
 * uniform block.
 */
#include "host/render/gaelco3d/scene_renderer.h"

#include <array>
#include <cstddef>

#include "base/bytes.h"
#include "base/log.h"
#include "host/render/gaelco3d/pieces.h"
#include "host/render/whole_picture.h"

namespace ivra::gaelco3d {

namespace {

// The fields of Vertex are packed into few attributes regardless of their names: attribute 1 reads
// z together with u, and attribute 2 runs from w into v. The formats add up to 2 + 4 + 4 + 2 + 2 =
// 14 numbers, the 56 bytes of a Vertex, so a change to its fields must be repeated here.
constexpr VertexAttribute attributes[] = {{0, VertexFormat::Float2, offsetof(Vertex, x)},
                                          {1, VertexFormat::Float4, offsetof(Vertex, z)},
                                          {2, VertexFormat::Float4, offsetof(Vertex, w)},
                                          {3, VertexFormat::Float2, offsetof(Vertex, v.y)},
                                          {4, VertexFormat::UInt2, offsetof(Vertex, texel)}};
constexpr VertexLayout layout = {sizeof(Vertex), attributes};

// The uniform block of gaelco3d.glsl.
struct Block {
    float left, step;
    uint32_t lines, unmasked, last_texel;
    // Fills the block up from 20 to 32 bytes, a multiple of 16 as in the std140 layout.
    std::array<uint32_t, 3> unused{};
};
constexpr uint32_t all_lines = 2;

}  // namespace

// The palette's texture starts out as zeros, from a temporary vector that lives until
// make_texture() has returned. The ROMs' textures have to wait for a scene, which tells their
// number of rows.
SceneRenderer::SceneRenderer(Drawing& drawing)
    : drawing_(drawing),
      texels_program_(drawing, drawing.make_program({.name = "gaelco3d_texels",
                                                     .vertex = "gaelco3d_texels.vert",
                                                     .fragment = "gaelco3d_texels.frag"})),
      colours_program_(whole_picture_program(drawing, "gaelco3d_colours", "gaelco3d_colours.frag")),
      vertices_(drawing, drawing.make_buffer(BufferUse::Vertices, sizeof(Vertex))),
      block_(drawing, drawing.make_buffer(BufferUse::Blocks, sizeof(Block))),
      palette_texture_(drawing, drawing.make_texture(TexelFormat::R16U, bank_colours, palette_banks,
                                                     std::vector<uint16_t>(palette_entries).data())),
      shown_(drawing, TexelFormat::Rg32U),
      see_through_(drawing, TexelFormat::Rg32U),
      depths_(drawing, TexelFormat::Depth32F),
      picture_(drawing, TexelFormat::Rgba8) {}

// picture_ has to go along with the others, because its size alone decides in set_size() whether
// they are cleared again.
void SceneRenderer::forget_pictures() {
    for (ResizablePicture* const picture : {&shown_, &see_through_, &depths_, &picture_}) picture->reset();
}

void SceneRenderer::take_chips(const Scene& scene) {
    if (roms_ != scene.roms) {
        roms_ = scene.roms;
        texels_ = {drawing_, drawing_.make_texture(TexelFormat::R8U, TextureRoms::row_texels, roms_->rows(),
                                                   roms_->texels.data())};
        // One byte holds the bits of eight texels, hence an eighth of the width.
        transparent_ = {drawing_, drawing_.make_texture(TexelFormat::R8U, TextureRoms::row_texels / 8,
                                                        TextureRoms::page_rows, roms_->transparent.data())};
    }
    if (palette_ != scene.palette) {
        palette_ = scene.palette;
        drawing_.write_texture(palette_texture_, palette_->data());
    }
}

void SceneRenderer::set_size(const PictureSettings& settings) {
    const uint32_t width = settings.width(), height = settings.height();
    // Stops here at an unchanged size, so that the lines of earlier scenes are kept.
    if (!picture_.set_size(width, height)) return;
    for (ResizablePicture* const picture : {&shown_, &see_through_, &depths_})
        picture->set_size(width, height);
    drawing_.begin_pass({.colour = {shown_, LoadOp::Clear},
                         .second_colour = {see_through_, LoadOp::Clear},
                         .depth = {.picture = depths_, .load_op = LoadOp::Clear, .clear = 0}});
    drawing_.end_pass();
    are_empty_ = true;
}

void SceneRenderer::draw(const Scene& scene, const PictureSettings& settings) {
    take_chips(scene);
    set_size(settings);

    const Pieces pieces =
        cut_into_pieces(scene, {.widen = settings.widen,
                                .whole_pixels = settings.upscale_mode == UpscaleMode::Native,
                                .wide_edges = settings.wide_edges});
    if (!pieces.complete)
        log_once_printf(stderr,
                        "gaelco3d: the program sends more polygons than can be drawn; some are missing\n");
    // For 40 added columns, left is -40 * 9 / 10 = -36 board pixels; at scale 3, step is 0.9 / 3 =
    // 0.3. A scene with both_fields set passes on just its own field, but after a clear there are
    // no older lines to go with it, so all lines are asked for.
    const Block block = {.left = static_cast<float>(-board_pixels(settings.widen)),
                         .step = static_cast<float>(board_pixels(1) / settings.scale),
                         .lines = scene.both_fields && !are_empty_ ? scene.field : all_lines,
                         .unmasked = roms_->unmasked,
                         .last_texel = roms_->last_texel};
    drawing_.write_buffer(block_, bytes_of(std::span(&block, 1)));
    // A scene without pieces leaves the pictures as they are. The block is written before this,
    // because picture() uses it too.
    if (pieces.ranges.empty()) return;
    are_empty_ = false;
    drawing_.write_buffer(vertices_, bytes_of(pieces.vertices));

    drawing_.begin_pass({.colour = {shown_}, .second_colour = {see_through_}, .depth = {depths_}});
    drawing_.bind_uniform_block(0, block_, 0, sizeof(Block));
    drawing_.bind_texture(0, transparent_, HostSampler::None);
    drawing_.bind_vertices(vertices_, HostBuffer::None);
    // The order matters, because a range that ignores depth covers what was drawn before it. It
    // still writes its depth, so that later ranges are compared with it.
    for (const Pieces::Range& range : pieces.ranges)
        drawing_.draw({.program = texels_program_,
                       .vertices = &layout,
                       .depth_test = range.ignores_depth ? DepthTest::Always : DepthTest::Less,
                       .depth_write = true,
                       .write_colour = !range.see_through,
                       .write_alpha = !range.see_through},
                      range.first, range.count);
    drawing_.end_pass();
}

PictureInfo SceneRenderer::picture() {
    // The old contents need not be loaded, since the three vertices cover the whole picture.
    drawing_.begin_pass({.colour = {picture_, LoadOp::DontCare}});
    drawing_.bind_uniform_block(0, block_, 0, sizeof(Block));
    const HostTexture textures[] = {shown_, see_through_, texels_, palette_texture_};
    for (uint32_t slot = 0; slot < std::size(textures); ++slot)
        drawing_.bind_texture(slot, textures[slot], HostSampler::None);
    drawing_.draw({.program = colours_program_}, 0, 3);
    drawing_.end_pass();
    return picture_.info();
}

}  // namespace ivra::gaelco3d
