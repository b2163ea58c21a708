/*
 * Manages what scenes need on the card, and decides whether a scene must be drawn again. draw()
 * builds a scene from a display list and draws it, which leaves behind counts of its translucent
 * fragments. lacks_fragments() reads these counts later and compares them with the room the scene
 * had. If there is more room now, the scene keeps its display list for draw_again(); otherwise the
 * list is released.
 */
#include "host/render/hikaru/scene/renderer.h"

#include <algorithm>
#include <utility>

#include "host/render/renderer_fatal.h"

namespace ivra::hikaru {

SceneRenderer::SceneRenderer(Drawing& drawing, StageTimes& times)
    : drawing_(drawing),
      times_(times),
      programs_(drawing),
      vertices_(drawing, drawing.make_buffer(BufferUse::Vertices, 0)),
      indices_(drawing, drawing.make_buffer(BufferUse::Indices, 0)),
      blocks_(drawing, drawing.make_buffer(BufferUse::Blocks, 0)),
      depth_(drawing, TexelFormat::Depth24),
      plain_eye_(drawing, TexelFormat::Rg32F),
      flagged_eye_(drawing, TexelFormat::Rg32F),
      flagged_depth_(drawing, TexelFormat::Depth24) {
    // Exactly one of the two is created, and the rest of the class tests which one exists.
    if (drawing.has_fragment_lists())
        lists_.emplace(drawing, FragmentLists::Kind{.sorting = "mesh_sort", .node_bytes = 32});
    else
        peeling_.emplace(drawing);
    make_pictures();
}

// --- Pictures

void SceneRenderer::set_size(const SceneSize& size) {
    // Returning early matters, because make_pictures() would also set the size of the fragment
    // lists again and lose the room they have gained.
    if (size == settings_.size) return;
    if (size.scale == 0) renderer_fatal("a scale of zero");
    settings_.size = size;
    make_pictures();
}

void SceneRenderer::make_pictures() {
    const SceneSize& size = settings_.size;
    // Releases the pictures for depth families. begin_group() gives them the new size if a group
    // needs them, while `depth_` is needed by every group that is drawn.
    for (ResizablePicture* const picture : {&plain_eye_, &flagged_eye_, &flagged_depth_}) picture->reset();
    depth_.set_size(size.width(), size.height());
    if (lists_) lists_->set_size(size.width(), size.height());
    if (peeling_) peeling_->set_size(size);
}

void SceneRenderer::size_fragment_lists(uint32_t fragments, uint32_t most) {
    if (lists_) lists_->size_fragment_lists(fragments, most);
}

// --- Programs

void SceneRenderer::prepare_programs(const ProgramLists& lists, const BoardPicture::Progress& progress) {
    // Draws an invisible triangle with each program. Many drivers finish compiling a program only when it
    // first draws, which would make the game stutter.
    constexpr uint32_t side = 16;
    const Owned colour(drawing_, drawing_.make_picture(TexelFormat::Rgba8, side, side));
    const Owned eye(drawing_, drawing_.make_picture(TexelFormat::Rg32F, side, side));
    const Owned depth(drawing_, drawing_.make_picture(TexelFormat::Depth24, side, side));
    // The same zeros serve as three vertices and as each of the uniform blocks, so the size must
    // cover the largest use. The three vertices are identical, so the triangle has no area.
    const std::vector<uint8_t> zeros(std::max(sizeof(LightsBlock), 3 * sizeof(Vertex)));
    drawing_.write_buffer(vertices_, zeros);
    drawing_.write_buffer(blocks_, zeros);

    programs_.prepare({lists.shipped, lists.user}, progress,
                      [&](const MeshProgramDesc& desc, HostProgram program) {
                          // The attachments must match what the program writes: a second colour
                          // for depth families, and no depth buffer for programs that collect
                          // fragments.
                          Pass pass = {.colour = {colour}};
                          if (desc.families) pass.second_colour = {eye};
                          if (!desc.collect) pass.depth = {depth};
                          drawing_.begin_pass(pass);
                          drawing_.bind_vertices(vertices_, indices_);
                          drawing_.bind_uniform_block(0, blocks_, 0, sizeof(ViewBlock));
                          drawing_.bind_uniform_block(1, blocks_, 0, sizeof(LightsBlock));
                          drawing_.bind_uniform_block(2, blocks_, 0, sizeof(MeshBlock));
                          // A program can be used with several blendings, and each has its own
                          // pipeline to warm up.
                          for (const Blending& blending : mesh_blendings_of(desc))
                              drawing_.draw(mesh_pipeline(drawing_, desc, program, blending), 0, 3);
                          drawing_.end_pass();
                      });
    if (!lists.user.empty()) programs_.open_program_list(lists.user);
}

// --- Scenes

void SceneRenderer::draw(DrawnScene& scene, std::shared_ptr<const DisplayList> list, TextureCache& textures,
                         HostTexture picture) {
    // A reused scene may still hold readbacks from its last drawing. They are freed before the
    // scene is built anew, and the count is of no interest.
    take_most_fragments(scene);
    times_.mark(Stage::Buffers);
    scene.list = std::move(list);
    build_scene(scene, *scene.list, {drawing_, programs_, textures, times_}, settings_);
    draw_scene(scene, picture);
}

// Returns the number of translucent fragments in the fullest band, and frees the scene's readbacks.
uint32_t SceneRenderer::take_most_fragments(DrawnScene& scene) {
    uint32_t most = 0;
    for (DrawnScene::Group& group : scene.groups) {
        // Takes the maximum and not the sum, because the bands use the same room one after
        // another. Counts of 300, 500 and 200 give 500. Without counts, as with depth peeling, the
        // result is 0.
        for (const uint32_t count : group.fragments) most = std::max(most, drawing_.readback_result(count));
        group.fragments.clear();
    }
    return most;
}

bool SceneRenderer::gets_more_room(const DrawnScene& scene, uint32_t wanted) {
    // With depth peeling `wanted` is 0, so this returns before the empty `lists_` is used.
    if (wanted <= scene.fragment_room.fragments) return false;
    const bool has_grown = lists_->room() != scene.fragment_room;  // another scene has already made more room
    // If a scene had room for 1000 fragments and wants 1500, but the lists already hold 2000, it
    // only has to be drawn again. The lists grow only if their room is still the same as when the
    // scene was drawn.
    return has_grown || lists_->grow_fragment_lists(wanted);
}

bool SceneRenderer::lacks_fragments(DrawnScene& scene) {
    // This also clears the counts. A second call would find 0, return false and release the list,
    // and draw_again() would then do nothing.
    const uint32_t wanted = take_most_fragments(scene);
    times_.count_fragments(wanted);
    if (gets_more_room(scene, wanted)) return true;
    scene.list.reset();
    return false;
}

void SceneRenderer::draw_again(DrawnScene& scene, HostTexture picture) {
    if (!scene.list) return;
    // draw_scene() appends new counts, so old ones must go first.
    take_most_fragments(scene);
    times_.mark(Stage::Buffers);
    do {
        draw_scene(scene, picture);
    } while (gets_more_room(scene, take_most_fragments(scene)));
}

}  // namespace ivra::hikaru
