/*
 * Turns a display list into the draws, uniform blocks and batches of a DrawnScene, without drawing
 * them yet. build_scene() constructs a SceneBuild, whose constructor does all the work: group by
 * group, polygon type by polygon type, mesh by mesh. The class remembers the viewport, texture and
 * mesh block of the last mesh, and the offsets of the blocks already added, so that later meshes
 * can share them. For each mesh, the viewport is chosen first, and the grid before the pipeline,
 * because later steps read what these leave behind.
 */
#include "host/render/hikaru/scene/builder.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "base/log.h"
#include "host/render/blocks.h"
#include "host/render/hikaru/scene/draw_trace.h"
#include "host/render/hikaru/scene/flat_pieces.h"
#include "host/render/hikaru/scene/touched_area.h"
#include "machine/hikaru/gpu/describe.h"

namespace ivra::hikaru {

namespace {

// Stands for "not yet": in viewport_ and texhead_ it differs from any real index, and in the
// offset tables it marks a block that is still to be added.
constexpr uint32_t none = 0xFFFFFFFF;

// The shaders use `extra` for ambient light, and `ambient` as a second surface colour. So mesh.vert calls
// them i_ambient and i_second.
constexpr VertexAttribute vertex_attributes[] = {
    {0, VertexFormat::Float3, offsetof(Vertex, position)},
    {1, VertexFormat::Float3, offsetof(Vertex, normal)},
    {2, VertexFormat::Byte4Normalized, offsetof(Vertex, diffuse)},
    {3, VertexFormat::Float3, offsetof(Vertex, extra)},
    {4, VertexFormat::Byte4Normalized, offsetof(Vertex, specular)},
    {5, VertexFormat::Byte4Normalized, offsetof(Vertex, ambient)},
    {6, VertexFormat::Float2, offsetof(Vertex, texcoord)},
};
// Pipelines hold a pointer to this layout, so it must outlive them.
constexpr VertexLayout layout = {sizeof(Vertex), vertex_attributes};

// One flagged mesh is enough to split its group into families. Types whose state has no depth bias
// are left out, since add_mesh() doesn't apply the bias to them.
bool has_families(const DisplayList& list, uint32_t group) {
    return std::ranges::any_of(polygon_states, [&](const PolygonState& state) {
        return state.depth_bias &&
               std::ranges::any_of(list.meshes_of(group, state.type),
                                   [](const Mesh& mesh) { return (depth_code(mesh) & flagged_bit) != 0; });
    });
}

// This only prints; the viewport is used all the same. choose_viewport() calls it once for each
// viewport in a build.
void report_faults(const Viewport& v) {
    if (!std::isfinite(v.clip_f) || !std::isfinite(v.clip_n) || v.clip_n < 0)
        log_once_printf(stderr, "ERROR: a viewport without a usable near plane: %s\n",
                        describe_viewport(v).c_str());
    if (v.clip[0] >= v.clip[1] || v.clip[2] >= v.clip[3] || v.clip_n >= std::abs(v.clip_f))
        log_once_printf(stderr, "ERROR: a viewport with its sides swapped: %s\n",
                        describe_viewport(v).c_str());
}

class SceneBuild {
public:
    SceneBuild(DrawnScene& scene, const DisplayList& list, const SceneSources& from,
               const SceneSettings& settings)
        : scene_(scene),
          list_(list),
          from_(from),
          settings_(settings),
          alignment_(from.drawing.uniform_block_alignment()),
          view_blocks_(list.viewports.size(), none),
          lights_blocks_(list.lightsets.size(), none),
          scissor_(whole_area(settings.size.width(), settings.size.height())) {
        // A DrawnScene is reused, so what an earlier list left must go before draws and block
        // offsets are counted from 0 again.
        scene_.draws.clear();
        scene_.blocks.clear();
        for (uint32_t group = 0; group < DisplayList::groups; ++group) add_group(group);
    }

private:
    void add_group(uint32_t number) {
        DrawnScene::Group& group = scene_.groups[number];
        group.batches.clear();
        // add_mesh() needs the answer for the first mesh already, so the whole group is searched
        // beforehand. The triangle count and the area start afresh with each group, while the last
        // viewport and texture carry over.
        group.families = families_ = has_families(list_, number);
        translucent_ = {};
        order_ = 0;
        for (const PolygonState& state : polygon_states) {
            const std::vector<Mesh>& meshes = list_.meshes_of(number, state.type);
            if (!meshes.empty()) add_batch(group, number, state, meshes);
        }
        group.translucent = translucent_;
    }

    void add_batch(DrawnScene::Group& group, uint32_t number, const PolygonState& state,
                   const std::vector<Mesh>& meshes) {
        const auto type = static_cast<uint32_t>(state.type), count = static_cast<uint32_t>(meshes.size());
        const SceneSwitches& switches = settings_.switches;
        if (switches.trace) draw_trace_line("POLYTYPE %u: %u meshes", type, count);
        if (switches.only_type >= 0 && static_cast<uint32_t>(switches.only_type) != type) return;
        if (switches.trace) draw_trace_line(" ==== DRAWING VP %u, POLYTYPE %u ====", number, type);

        // A batch is a range of scene_.draws. None is added if all the meshes were empty, and
        // `draws` can exceed `count`, because each instance is a draw of its own.
        const auto first = static_cast<uint32_t>(scene_.draws.size());
        uint32_t triangles = 0;
        for (const Mesh& mesh : meshes) {
            if (switches.trace) trace_mesh(list_, mesh);
            add_mesh(mesh, state);
            triangles += mesh.triangles * mesh.instances;
        }
        const uint32_t draws = static_cast<uint32_t>(scene_.draws.size()) - first;
        if (draws > 0) group.batches.push_back({state.type, first, draws, count, triangles});
    }

    void add_mesh(const Mesh& mesh, const PolygonState& state) {
        if (mesh.triangles == 0) return;
        // This fills view_blocks_[mesh.viewport] and sets scissor_ and mirrored_, which the
        // pipeline and the draw below read.
        choose_viewport(mesh.viewport);
        const int32_t depth = depth_code(mesh);

        MeshProgramDesc desc = mesh_program_of(list_, mesh, settings_.switches);
        desc.collect = state.type == PolygonType::Translucent;
        desc.families = families_ && state.depth_write;
        // This may set desc.native_2d, so it must come before pipeline_of() looks up the program
        // for `desc`.
        const bool snap = choose_grid(mesh, desc);
        const MeshBlending blending =
            mesh_blending_of(list_.materials[mesh.material], state.type, desc.has_cue);

        MeshDraw draw = {.pipeline = pipeline_of(desc, state, blending.blending),
                         .view_block = view_blocks_[mesh.viewport],
                         .scissor = scissor_,
                         .first_index = mesh.first_index,
                         .indices = 3 * mesh.triangles,
                         .flagged = desc.families && (depth & flagged_bit) != 0};
        if (desc.has_lighting) draw.lights_block = lights_block_of(mesh.lightset);
        if (desc.has_texture) {
            choose_texture(mesh.texhead);
            draw.textured = true;
            draw.texture = texture_;
            draw.sampler = sampler_;
        }

        MeshBlock block = {.modelview = {},
                           .second_modelview = list_.modelviews[mesh.projection],
                           .alpha_ref = state.alpha_ref,
                           .weigh_by_alpha = blending.weigh_by_alpha ? 1.0f : 0.0f,
                           .pattern = pattern_mask(mesh.pattern),
                           .blend_mode = blending.mode,
                           .snap = snap,
                           .scale = static_cast<float>(settings_.size.scale)};
        if (state.depth_bias) {
            // A higher level shrinks the depth a little, so the mesh counts as nearer. For level
            // 100 in the flagged family, `depth` is 1124. depth_scale leaves the family bit out
            // and becomes 1 - 100 * 0.35 / 4096, about 0.9915, while sort_scale includes it and
            // becomes 1 - 1124 / 65536, about 0.983.
            constexpr float level = 0.35f / 4096, sort_level = 1.0f / 65536;
            block.depth_scale = 1 - static_cast<float>(depth & (flagged_bit - 1)) * level;
            block.sort_scale = 1 - static_cast<float>(depth) * sort_level;
        }
        if (desc.collect && families_) block.family = (depth & flagged_bit) != 0 ? -1 : 1;
        for (uint32_t instance = 0; instance < mesh.instances; ++instance) {
            block.modelview = list_.modelviews[mesh.modelview + instance];
            if (settings_.switches.trace)
                draw_trace_line("modelview %u+%u: %s", mesh.modelview, instance,
                                describe_modelview(block.modelview).c_str());
            if (desc.collect) {
                // The numbers run on through the group: a mesh of 10 triangles with two instances
                // gets 0 and 10, and the next translucent mesh starts at 20.
                block.order = order_;
                order_ += mesh.triangles;
                touch(mesh, block);
            }
            draw.mesh_block = mesh_block_of(block);
            scene_.draws.push_back(draw);
        }
    }

    void touch(const Mesh& mesh, const MeshBlock& block) {
        // Once the area covers the current scissor, this mesh can't extend it, and its corners
        // needn't be projected.
        if (common_area(scissor_, translucent_) == scissor_) return;
        const auto indices = std::span(list_.indices).subspan(mesh.first_index, size_t{3} * mesh.triangles);
        // add_mesh() has passed over meshes without triangles, so there is at least one index, as
        // minmax() requires.
        const auto [first, last] = std::ranges::minmax(indices);
        // Meshes share no vertices, so all vertices from the first to the last belong to this mesh.
        const auto corners = std::span(list_.vertices).subspan(first, last - first + 1);
        const auto projection = projection_of(list_.viewports[mesh.viewport], settings_.size.widen);
        translucent_ =
            area_around(translucent_, touched_area(corners, block, projection, settings_.size, scissor_));
    }

    // An unusable viewport leaves the scissor as it was.
    void choose_viewport(uint32_t number) {
        if (number == viewport_) return;
        viewport_ = number;
        const Viewport& viewport = list_.viewports[number];
        // The scissor that stays may come from a viewport of an earlier group, or be the whole
        // picture if no usable viewport came before.
        scissor_ = scissor_of(viewport, settings_.size).value_or(scissor_);
        mirrored_ = is_mirrored(viewport);
        // The scissor and the mirroring are worked out at each change of viewport, but the block
        // is added once and found again by its offset.
        if (view_blocks_[number] != none) return;
        report_faults(viewport);
        if (settings_.switches.trace) draw_trace_line("viewport %s", describe_viewport(viewport).c_str());
        view_blocks_[number] =
            add_block(view_block(viewport, settings_.size.widen, settings_.switches.ambient));
    }

    // Decides how a flat piece is drawn at a higher resolution. This depends on the player's upscaling mode:
    //
    //     Native  in the board's own pixels; sets `native_2d` in `desc`
    //     Snap    with its corners rounded to the board's own pixels, if possible; returns true
    //     Raw     like all other pieces
    //
    // In a widened picture, the mode has no effect.
    bool choose_grid(const Mesh& mesh, MeshProgramDesc& desc) const {
        if (settings_.size.scale < 2 || settings_.size.widen != 0 ||
            settings_.upscale_mode == UpscaleMode::Raw || !is_flat_piece(list_, mesh))
            return false;
        desc.native_2d = settings_.upscale_mode == UpscaleMode::Native;
        // In Snap mode, a flat piece that can't snap is drawn like the other pieces, since
        // native_2d is false as well.
        return !desc.native_2d && can_snap(list_, mesh);
    }

    Pipeline pipeline_of(const MeshProgramDesc& desc, const PolygonState& state, const Blending& blending) {
        Pipeline pipeline = mesh_pipeline(from_.drawing, desc, from_.programs.program(desc), blending);
        pipeline.cull_back = true;
        pipeline.front_clockwise = mirrored_;
        // There are three cases: solid polygons are tested against nearer ones, translucent ones
        // are peeled if there are no fragment lists, and otherwise the depth settings from
        // mesh_pipeline() stay.
        if (!desc.collect) {
            pipeline.depth_test = DepthTest::LessOrEqual;
            pipeline.depth_write = state.depth_write;
        } else if (!from_.drawing.has_fragment_lists()) {
            pipeline.depth_test = DepthTest::Greater;  // peels off the farthest remaining fragment
            pipeline.depth_write = true;
        }
        return pipeline;
    }

    void choose_texture(uint32_t number) {
        if (number == texhead_) return;
        texhead_ = number;
        const Texhead& texhead = list_.texheads[number];
        // This is asked before upload(), which does the decoding. The stage changes to Textures
        // just when there is something to decode, and afterwards the interrupted stage goes on.
        const bool decodes = from_.textures.would_decode(texhead);
        const Stage stage = decodes ? from_.times.mark(Stage::Textures) : Stage::None;
        texture_ = from_.textures.upload(texhead);
        if (decodes) from_.times.mark(stage);
        // If upload() yields no texture, there is no sampler either, though add_mesh() still marks
        // the draw as textured.
        sampler_ = texture_ == HostTexture::None ? HostSampler::None : from_.textures.sampler(texhead);
    }

    uint32_t lights_block_of(uint32_t number) {
        uint32_t& block = lights_blocks_[number];
        if (block != none) return block;
        const LightSet& lightset = list_.lightsets[number];
        if (settings_.switches.trace)
            draw_trace_line("lights %u, mask %X: %s", number, lightset.lights_off(),
                            describe_light(lightset).c_str());
        return block = add_block(
                   lights_block(lightset, list_.light_tables[number], settings_.switches.light_colour));
    }

    // Reuses the previous mesh's block if it has the same contents.
    uint32_t mesh_block_of(const MeshBlock& block) {
        // Only the last block is compared, byte for byte. Within a group, translucent draws never
        // match, because each has a higher `order` than the one before.
        if (mesh_block_ == none || std::memcmp(&scene_.blocks[mesh_block_], &block, sizeof block) != 0)
            mesh_block_ = add_block(block);
        return mesh_block_;
    }

    template <class Block>
    uint32_t add_block(const Block& block) {
        return ivra::add_block(scene_.blocks, block, alignment_);
    }

    DrawnScene& scene_;
    const DisplayList& list_;
    const SceneSources& from_;
    const SceneSettings& settings_;
    // Uniform blocks are bound by their offsets, which must be multiples of this.
    const size_t alignment_;
    std::vector<uint32_t> view_blocks_, lights_blocks_;  // offsets of the blocks, or `none` if not added yet
    uint32_t mesh_block_ = none;                         // the last mesh's block

    // The last mesh's state.
    uint32_t viewport_ = none;
    Area scissor_;
    bool mirrored_ = false;
    uint32_t texhead_ = none;
    HostTexture texture_ = HostTexture::None;
    HostSampler sampler_ = HostSampler::None;

    // The current group's state.
    bool families_ = false;  // true if there are two depth families, see depth_code()
    uint32_t order_ = 0;     // the number of translucent triangles so far
    Area translucent_;       // the area where these triangles can be
};

}  // namespace

Pipeline mesh_pipeline(const Drawing& drawing, const MeshProgramDesc& desc, HostProgram program,
                       const Blending& blending) {
    // With fragment lists, the shaders of translucent polygons draw nothing: they only store fragments.
    const bool draws = !desc.collect || !drawing.has_fragment_lists();
    // A collected polygon isn't blended here: its mode travels in MeshBlock::blend_mode instead.
    // Culling and depth settings are left to the caller, and pipeline_of() adds them.
    return {.program = program,
            .vertices = &layout,
            .blending = desc.collect ? Blending{} : blending,
            .write_colour = draws,
            .write_alpha = draws};
}

void build_scene(DrawnScene& scene, const DisplayList& list, const SceneSources& sources,
                 const SceneSettings& settings) {
    SceneBuild(scene, list, sources, settings);
}

}  // namespace ivra::hikaru
