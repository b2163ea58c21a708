/*
 * Splits a scene's batches into runs and draws the runs in order into one picture with one depth
 * buffer. prepare_draws() first turns the batches into draws_ and block_bytes_, and both buffers
 * are filled before the first pass. draws_ has one entry per batch in the scene's order, so a
 * run's range fits both lists. Unsorted runs are drawn directly, while sorted ones are gathered
 * and blended band by band against the depths that earlier runs left.
 */
#include "host/render/pmx1/scene_renderer.h"

#include "base/bytes.h"
#include "host/render/blocks.h"
#include "host/render/whole_picture.h"

namespace ivra::pmx1 {

namespace {

// The texture slots, numbered as in the shaders.
constexpr uint32_t texture_slot = 0, fog_slot = 1, depth_slot = 2;

}  // namespace

// fog_table_ is declared before fog_texture_, so it is already zeroed when the texture is made
// from it. The two then start out equal, as draw() expects.
SceneRenderer::SceneRenderer(Drawing& drawing)
    : drawing_(drawing),
      programs_(drawing),
      textures_(drawing),
      vertices_(drawing, drawing.make_buffer(BufferUse::Vertices, sizeof(Vertex))),
      blocks_(drawing, drawing.make_buffer(BufferUse::Blocks, sizeof(SceneBlock))),
      fog_texture_(drawing,
                   drawing.make_texture(TexelFormat::La8, std::tuple_size_v<FogTable>, 1, fog_table_.data())),
      picture_(drawing, TexelFormat::Rgba8),
      depth_(drawing, TexelFormat::Depth32F),
      depth_before_(drawing, TexelFormat::Depth32F) {
    // lists_ stays empty then, which makes runs_of() treat each batch as unsorted.
    if (!drawing.has_fragment_lists()) return;
    lists_.emplace(drawing, FragmentLists::Kind{.sorting = "pmx1_sort", .node_bytes = 20});
    depth_program_ = whole_picture_program(drawing, "pmx1_depth", "pmx1_depth.frag");
}

void SceneRenderer::set_size(const PictureSettings& settings) {
    const uint32_t width = settings.width(), height = settings.height();
    // The other pictures are resized only together with this one, so its answer holds for them
    // too.
    if (!picture_.set_size(width, height)) return;
    depth_.set_size(width, height);
    if (!lists_) return;
    depth_before_.set_size(width, height);
    lists_->set_size(width, height);
}

void SceneRenderer::prepare_programs(const ProgramLists& lists, const BoardPicture::Progress& progress) {
    PmxScene scene;  // a triangle in one pixel
    scene.vertices = {{.x = 0, .y = 0}, {.x = 0, .y = 1}, {.x = 1, .y = 0}};
    programs_.prepare(lists, progress, [&](const Batch& batch) {
        // Takes the same path as a real scene, so that sorted batches also go through gathering
        // and blending.
        scene.batches = {batch};
        scene.batches[0].vertex_count = 3;
        draw(scene, {});
    });
}

// --- Scenes

PictureInfo SceneRenderer::draw(const PmxScene& scene, const PictureSettings& settings) {
    set_size(settings);
    textures_.set_anisotropy(settings.anisotropy);
    // Compares with the table that the texture holds now, to upload it only after a change.
    if (fog_table_ != scene.fog_table) {
        fog_table_ = scene.fog_table;
        drawing_.write_texture(fog_texture_, fog_table_.data());
    }

    const std::vector<Run> runs = runs_of(scene.batches);
    // Can build programs, which must happen between passes, so it handles all runs before the
    // first pass begins.
    prepare_draws(scene, settings, runs);
    drawing_.write_buffer(blocks_, block_bytes_);
    if (!scene.vertices.empty()) drawing_.write_buffer(vertices_, bytes_of(scene.vertices));

    drawing_.bind_vertices(vertices_, HostBuffer::None);
    drawing_.bind_uniform_block(0, blocks_, 0, sizeof(SceneBlock));
    drawing_.bind_texture(fog_slot, fog_texture_, HostSampler::None);
    for (const Run& run : runs) {
        if (run.is_sorted) {
            const auto batches = std::span(scene.batches).subspan(run.first, run.count);
            draw_sorted(run, SortedPixels(scene.vertices, batches, settings));
            continue;
        }
        // The first run clears the picture even if it has no batches. A sorted run can also start
        // at 0, right after an empty first run, but it has left the loop body above.
        const LoadOp load_op = run.first == 0 ? LoadOp::Clear : LoadOp::Load;
        // Later runs test against these depths, so they are dropped only after the last run.
        const bool is_last = &run == &runs.back();
        drawing_.begin_pass({.colour = {picture_, load_op, {0, 0, 0, 1}},
                             .depth = {.picture = depth_, .load_op = load_op, .clear = 0, .keep = !is_last}});
        draw_batches(run);
        drawing_.end_pass();
    }
    drawing_.check_errors("a scene");
    return picture_.info();
}

// The first run must be unsorted, because it clears the picture. So if the first batch is sorted, the first
// run is empty.
std::vector<SceneRenderer::Run> SceneRenderer::runs_of(std::span<const Batch> batches) const {
    // Batches that are unsorted, unsorted, sorted and unsorted give runs of 2, 1 and 1. If the
    // first batch is sorted, an empty run comes before its run, and both start at 0.
    std::vector<Run> runs(1);
    for (size_t i = 0; i < batches.size(); ++i) {
        const bool is_sorted = batches[i].is_sorted && lists_;
        if (is_sorted != runs.back().is_sorted) runs.push_back({.first = i, .is_sorted = is_sorted});
        ++runs.back().count;
        runs.back().writes_depth |= batches[i].depth_write;
    }
    return runs;
}

void SceneRenderer::prepare_draws(const PmxScene& scene, const PictureSettings& settings,
                                  std::span<const Run> runs) {
    const uint32_t alignment = drawing_.uniform_block_alignment();
    block_bytes_.clear();
    // Must be added first, because draw() binds the scene's block at offset 0.
    add_block(block_bytes_, scene_block(scene, settings.scale, settings.widen), alignment);
    draws_.clear();
    // Empty at first, so the first batch always adds a block. After that, a batch with the same
    // block as its predecessor uses the same offset.
    std::optional<BatchBlock> last;
    uint32_t block_at = 0, sorted_triangles = 0;
    for (const Run& run : runs) {
        for (Batch batch : std::span(scene.batches).subspan(run.first, run.count)) {
            // The run decides, not the batch: without fragment lists, pipeline() must not choose a
            // sorted program.
            batch.is_sorted = run.is_sorted;
            BatchBlock block = batch_block(batch);
            if (run.is_sorted) {
                block.mode = sorted_mode(batch);
                // Set for the whole run, even for batches that write no depths themselves.
                block.tests_depth_later = run.writes_depth;
                block.order = sorted_triangles;
                // Sorted batches of 6, 9 and 3 vertices get the orders 0, 2 and 5. The count goes
                // on across runs.
                sorted_triangles += batch.vertex_count / 3;
            }
            if (block != last) block_at = add_block(block_bytes_, block, alignment);
            last = block;
            draws_.push_back({programs_.pipeline(batch), textures_.texture(batch.image),
                              textures_.sampler(batch), block_at, batch.first_vertex, batch.vertex_count});
        }
    }
}

// --- Passes

void SceneRenderer::draw_batches(const Run& run) {
    for (const Draw& draw : std::span(draws_).subspan(run.first, run.count)) {
        drawing_.bind_uniform_block(1, blocks_, draw.block, sizeof(BatchBlock));
        drawing_.bind_texture(texture_slot, draw.texture, draw.sampler);
        drawing_.draw(draw.pipeline, draw.first_vertex, draw.vertices);
    }
}

void SceneRenderer::draw_sorted(const Run& run, const SortedPixels& pixels) {
    // Comes before the bands are asked for, since growing the lists can change them.
    make_room(pixels);
    for (const Area& band : lists_->bands_of(pixels.area())) {
        lists_->gather(picture_, [&] {
            // Keeps the fragments within the band, for which make_room() has counted.
            drawing_.set_scissor(band);
            drawing_.bind_texture(depth_slot, depth_, HostSampler::None);
            draw_batches(run);
        });
        if (run.writes_depth) write_depth(band);
        lists_->blend(picture_, band);
    }
}

void SceneRenderer::make_room(const SortedPixels& pixels) {
    // Bands are gathered one at a time, so the fullest one counts: bands with 3000 and 5000
    // fragments need room for 5000. After growing, the bands are measured again. If the lists
    // cannot grow, the loop ends and drawing goes on with the room there is.
    uint32_t wanted = 0;
    do {
        wanted = 0;
        for (const Area& band : lists_->bands_of(pixels.area()))
            wanted = std::max(wanted, pixels.most_fragments(band));
    } while (wanted > lists_->room().fragments && lists_->grow_fragment_lists(wanted));
}

void SceneRenderer::write_depth(const Area& area) {
    // A pass cannot reliably read the depth picture that it writes, so the shader reads a copy.
    drawing_.copy_picture(depth_, area, depth_before_, area);
    drawing_.begin_pass({.depth = {.picture = depth_}});
    drawing_.set_scissor(area);
    drawing_.bind_texture(depth_slot, depth_before_, HostSampler::None);
    // One triangle covers the whole picture, and the scissor cuts it down to the area. The test
    // always passes, so the shader's depth replaces the old one.
    drawing_.draw({.program = depth_program_, .depth_test = DepthTest::Always, .depth_write = true}, 0, 3);
    drawing_.end_pass();
    drawing_.storage_barrier();
}

}  // namespace ivra::pmx1
