/*
 * Turns a scene into a picture in up to four passes. draw first brings the copies of the chip's
 * memories up to date, then has triangles_of sort the pieces into ranges of one vertex buffer, and
 * runs the early, late and panel steps over these ranges. The steps share picture_ and depths_ and
 * must keep this order, since the later ones read what the earlier ones left there.
 */
#include "host/render/rollext/scene_renderer.h"

#include <algorithm>
#include <array>
#include <cstddef>

#include "base/bytes.h"
#include "base/log.h"
#include "host/render/areas.h"

namespace ivra::rollext {

namespace {

// Some attributes span several members of Vertex: 1 reads q and depth, 2 reads u and the start of
// v, and 4 reads texel and look. The order of these members must therefore not change.
constexpr VertexAttribute attributes[] = {
    {0, VertexFormat::Float2, offsetof(Vertex, x)},    {1, VertexFormat::Float4, offsetof(Vertex, q)},
    {2, VertexFormat::Float4, offsetof(Vertex, u)},    {3, VertexFormat::Float2, offsetof(Vertex, v.y)},
    {4, VertexFormat::UInt2, offsetof(Vertex, texel)}, {5, VertexFormat::UInt2, offsetof(Vertex, clip)}};
constexpr VertexLayout layout = {sizeof(Vertex), attributes};

// The uniform block of d3plus.glsl.
struct Block {
    // The distance between two neighbouring pixels of the finished picture, measured in the chip's
    // pixels. At twice the chip's resolution, both numbers are 0.5.
    std::array<float, 2> step;
    float half_width;
    // Fills the block up to 16 bytes.
    float unused = 0;
};

constexpr Blending by_opacity = {.source = Factor::SourceAlpha, .target = Factor::OneMinusSourceAlpha};

// The width and height of the texture that holds all tables, one after the other.
constexpr uint32_t table_texture_side = 2048;

// Joins all snapshots of a scene into the contents of a single texture. The texture always has room for
// Scene::most_snapshots, and the unused part is filled with zeros.
template <class Number, size_t size>
std::vector<Number> joined(const std::vector<Snapshot<Number, size>>& snapshots) {
    // Snapshot i starts at i * size, which lets a piece find its palette or table by the
    // snapshot's number. There must be no more than Scene::most_snapshots of them.
    std::vector<Number> all(Scene::most_snapshots * size);
    for (size_t i = 0; i < snapshots.size(); ++i) std::copy_n(snapshots[i].data(), size, &all[i * size]);
    return all;
}

Owned<HostProgram> make_program(Drawing& drawing, const char* name, const char* defines) {
    return {drawing,
            drawing.make_program(
                {.name = name, .defines = defines, .vertex = "d3plus.vert", .fragment = "d3plus.frag"})};
}

}  // namespace

// The palette and table textures get their full size here, filled with zeros, so that later scenes
// only rewrite their contents. The sheet's texture is made when the first sheet arrives.
SceneRenderer::SceneRenderer(Drawing& drawing)
    : drawing_(drawing),
      program_(make_program(drawing, "d3plus", "")),
      late_program_(make_program(drawing, "d3plus_late", "#define LATE 1\n")),
      panels_program_(make_program(drawing, "d3plus_panels", "#define PANELS 1\n")),
      vertices_(drawing, drawing.make_buffer(BufferUse::Vertices, sizeof(Vertex))),
      block_(drawing, drawing.make_buffer(BufferUse::Blocks, sizeof(Block))),
      palette_texture_(
          drawing, drawing.make_texture(TexelFormat::R16U, row_colours, palette_rows * Scene::most_snapshots,
                                        joined(std::vector<PaletteSnapshot>()).data())),
      table_texture_(drawing, drawing.make_texture(TexelFormat::R8U, table_texture_side, table_texture_side,
                                                   joined(std::vector<TableSnapshot>()).data())),
      picture_(drawing, TexelFormat::Rgba8),
      before_late_(drawing, TexelFormat::Rgba8),
      depths_(drawing, TexelFormat::Depth32F),
      untested_depths_(drawing, TexelFormat::Depth32F) {}

// Frees the pictures' textures. The next draw creates them again through set_size.
void SceneRenderer::forget_pictures() {
    for (ResizablePicture* const picture : {&picture_, &before_late_, &depths_, &untested_depths_})
        picture->reset();
}

void SceneRenderer::take_memories(const Scene& scene) {
    // Compares the pointers and not the contents, so a changed sheet must arrive as a new object.
    // Because sheet_ keeps the old sheet alive, a new one cannot have the same address.
    if (sheet_ != scene.sheet) {
        sheet_ = scene.sheet;
        sheet_texture_ = {
            drawing_, drawing_.make_texture(TexelFormat::R8U, texture_columns, texture_rows, sheet_->data())};
    }
    // Here the snapshots themselves are compared. A change rewrites the whole texture, so
    // snapshots that are gone become zeros.
    if (palettes_ != scene.palettes) {
        palettes_ = scene.palettes;
        drawing_.write_texture(palette_texture_, joined(palettes_).data());
    }
    if (tables_ != scene.tables) {
        tables_ = scene.tables;
        drawing_.write_texture(table_texture_, joined(tables_).data());
    }
}

void SceneRenderer::draw(const Scene& scene, const PictureSettings& settings) {
    // Must come before the textures are bound below, because a new sheet replaces sheet_texture_.
    take_memories(scene);
    const uint32_t width = settings.width(), height = settings.height();
    for (ResizablePicture* const picture : {&picture_, &before_late_, &depths_, &untested_depths_})
        picture->set_size(width, height);

    const uint32_t wide_columns = wide_columns_of(settings.widen);
    const Triangles triangles =
        triangles_of(scene, wide_columns, settings.upscale_mode == UpscaleMode::Native);
    if (!triangles.complete)
        log_once_printf(stderr, "d3plus: a picture has more pieces than can be drawn; some are missing\n");
    // The extra columns are added on both sides of the picture, so half of the width grows by
    // their full number.
    const float half_width = static_cast<float>(picture_columns / 2 + wide_columns);
    const Block block = {.step = {2 * half_width / static_cast<float>(width),
                                  static_cast<float>(picture_rows) / static_cast<float>(height)},
                         .half_width = half_width};
    drawing_.write_buffer(block_, bytes_of(std::span(&block, 1)));
    // Without vertices there are no ranges either, so nothing is drawn from the buffer's old
    // contents.
    if (!triangles.vertices.empty()) drawing_.write_buffer(vertices_, bytes_of(triangles.vertices));

    drawing_.bind_uniform_block(0, block_, 0, sizeof(Block));
    // The place in this array is the texture's slot. Slots 3 and 4 are left to the late and panel
    // steps.
    const HostTexture memories[] = {sheet_texture_, table_texture_, palette_texture_};
    for (uint32_t slot = 0; slot < std::size(memories); ++slot)
        drawing_.bind_texture(slot, memories[slot], HostSampler::None);
    drawing_.bind_vertices(vertices_, HostBuffer::None);
    const auto has = [&](DrawKind kind) {
        return std::ranges::find(triangles.ranges, kind, &Triangles::Range::kind) != triangles.ranges.end();
    };
    // Runs even for a scene without pieces, because it clears the picture to black.
    draw_early(triangles);
    if (has(DrawKind::Late)) draw_late(triangles);
    if (has(DrawKind::Panel)) draw_panels(triangles);
}

void SceneRenderer::draw_ranges(const Triangles& triangles, DrawKind kind, const Pipeline& pipeline) {
    for (const Triangles::Range& range : triangles.ranges)
        if (range.kind == kind) drawing_.draw(pipeline, range.first, range.count);
}

void SceneRenderer::draw_early(const Triangles& triangles) {
    // Alpha is cleared to 1, and the pipelines here don't write it, so the finished picture stays
    // opaque.
    drawing_.begin_pass({.colour = {picture_, LoadOp::Clear, {0, 0, 0, 1}},
                         .depth = {.picture = depths_, .load_op = LoadOp::Clear}});
    for (const Triangles::Range& range : triangles.ranges) {
        // triangles_of puts the early ranges first, so no early range can follow.
        if (range.kind >= DrawKind::Late) break;
        Pipeline pipeline = {.program = program_, .vertices = &layout, .write_alpha = false};
        // Mixed pieces leave no depth behind: they are drawn just once, without depth writing.
        if (range.kind == DrawKind::UntestedMixed) pipeline.blending = by_opacity;
        if (range.kind == DrawKind::DepthTested) {
            pipeline.depth_test = DepthTest::LessOrEqual;
            pipeline.depth_write = true;
        }
        drawing_.draw(pipeline, range.first, range.count);
        // An untested piece covers what is there whatever its depth, so its colour is drawn
        // without a test. This second draw then records its depth where it is not behind the depth
        // already stored, for the depth-tested and late pieces to be compared with.
        if (range.kind == DrawKind::Untested) drawing_.draw(depth_alone(), range.first, range.count);
    }
    drawing_.end_pass();
}

void SceneRenderer::draw_late(const Triangles& triangles) {
    const auto [texture, width, height] = picture_.info();
    const Area all = whole_area(width, height);
    // The late program reads what lies under a piece from this copy, since it cannot read the
    // picture it is drawing on. Late pieces are not in the copy, so they don't show through each
    // other.
    drawing_.copy_picture(picture_, all, before_late_, all);
    drawing_.begin_pass({.colour = {picture_}, .depth = {depths_}});
    drawing_.bind_texture(3, before_late_, HostSampler::None);
    // Late pieces are tested against the early depths but don't write their own, so a late piece
    // never hides another one by its depth.
    draw_ranges(triangles, DrawKind::Late,
                {.program = late_program_,
                 .vertices = &layout,
                 .depth_test = DepthTest::LessOrEqual,
                 .write_alpha = false});
    drawing_.end_pass();
}

void SceneRenderer::draw_panels(const Triangles& triangles) {
    // The pass needs depths alone. before_late_ merely serves as its colour target, and may be
    // overwritten because draw_late has finished with it.
    drawing_.begin_pass({.colour = {before_late_, LoadOp::DontCare},
                         .depth = {.picture = untested_depths_, .load_op = LoadOp::Clear}});
    draw_ranges(triangles, DrawKind::Untested, depth_alone());
    drawing_.end_pass();

    // This pass has no depth picture, because the panels program reads both depth pictures as
    // textures and compares the depths itself.
    drawing_.begin_pass({.colour = {picture_}});
    drawing_.bind_texture(3, depths_, HostSampler::None);
    drawing_.bind_texture(4, untested_depths_, HostSampler::None);
    draw_ranges(
        triangles, DrawKind::Panel,
        {.program = panels_program_, .vertices = &layout, .blending = by_opacity, .write_alpha = false});
    drawing_.end_pass();
}

// Draws a piece's depth without its colour. draw_early and draw_panels share it, so an untested
// piece gets the same depths in both depth pictures.
Pipeline SceneRenderer::depth_alone() const {
    return {.program = program_,
            .vertices = &layout,
            .depth_test = DepthTest::LessOrEqual,
            .depth_write = true,
            .write_colour = false,
            .write_alpha = false};
}

}  // namespace ivra::rollext
