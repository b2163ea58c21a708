/*
 * Draws a built scene on the card. The vertices, indices and uniform blocks are uploaded first and
 * the picture is cleared once, then the groups are drawn over each other in order. Each group that
 * has batches starts with a cleared depth buffer. Its solid batches are drawn directly, its
 * translucent ones through fragment lists or depth peeling. `target_` remembers which pass is
 * open, so that draw_into() can keep it, end it or switch to another.
 */
#include "base/bytes.h"
#include "host/render/hikaru/scene/renderer.h"
#include "host/render/hikaru/scene/touched_area.h"

namespace ivra::hikaru {

namespace {

Stage stage_of(PolygonType type) {
    switch (type) {
        case PolygonType::Background: return Stage::Background;
        case PolygonType::Transparent: return Stage::PunchThrough;
        case PolygonType::Opaque: return Stage::Opaque;
        case PolygonType::Translucent: return Stage::TranslucentCollected;
        default: return Stage::Shadows;
    }
}

}  // namespace

void SceneRenderer::draw_scene(DrawnScene& scene, HostTexture picture) {
    // Remembers the room at the time of drawing. gets_more_room() later compares the fragment
    // counts with it, even if the lists have grown since.
    if (lists_) scene.fragment_room = lists_->room();
    drawing_.write_buffer(vertices_, bytes_of(scene.list->vertices));
    drawing_.write_buffer(indices_, bytes_of(scene.list->indices));
    drawing_.write_buffer(blocks_, scene.blocks);

    picture_ = picture;
    // An empty pass does the clearing, so the picture is valid even if no group has anything to
    // draw. The alpha of 1 means that nothing covers the background yet.
    drawing_.begin_pass({.colour = {picture, LoadOp::Clear, {0, 0, 0, 1}}});
    drawing_.end_pass();
    drawing_.bind_vertices(vertices_, indices_);
    for (DrawnScene::Group& group : scene.groups) {
        times_.mark(Stage::Buffers);
        if (group.batches.empty()) continue;
        begin_group(group.families);
        for (const DrawnScene::Batch& batch : group.batches) {
            times_.mark(stage_of(batch.type));
            times_.count_meshes(batch.meshes, batch.triangles);
            const auto draws = std::span(scene.draws).subspan(batch.first_draw, batch.draws);
            if (batch.type == PolygonType::Translucent)
                draw_translucent(draws, group);
            else
                draw_solid(draws, group.families && batch.type != PolygonType::Background);
        }
        // begin_group() opens a pass without ending an earlier one, so none may be open when the
        // next group starts.
        draw_into(Target::None);
    }
    drawing_.check_errors("a scene");
}

void SceneRenderer::begin_group(bool families) {
    if (families) {
        // make_pictures() resets these three, so they get their size here, when a group first
        // needs them.
        for (ResizablePicture* const picture : {&plain_eye_, &flagged_eye_, &flagged_depth_})
            picture->set_size(settings_.size.width(), settings_.size.height());
        drawing_.begin_pass({.colour = {flagged_eye_, LoadOp::Clear},
                             .second_colour = {plain_eye_, LoadOp::Clear},
                             .depth = {flagged_depth_, LoadOp::Clear}});
        drawing_.end_pass();
    }
    // Clearing the depth lets this group cover earlier groups, whatever their depth. The pass is
    // opened here and not by draw_into(), which never clears, so `target_` has to be set by hand.
    drawing_.begin_pass({.colour = {picture_}, .depth = {depth_, LoadOp::Clear}});
    target_ = Target::Scene;
}

void SceneRenderer::draw_into(Target target) {
    // Successive draws with the same target share one pass.
    if (target == target_) return;
    if (target_ != Target::None) drawing_.end_pass();
    target_ = target;
    switch (target) {
        case Target::None: break;
        case Target::Scene: drawing_.begin_pass({.colour = {picture_}, .depth = {depth_}}); break;
        // Each family writes its own eye picture and reads that of the other, so no pass reads a
        // picture that it is writing.
        case Target::PlainFamily:
            drawing_.begin_pass({.colour = {picture_}, .second_colour = {plain_eye_}, .depth = {depth_}});
            drawing_.bind_texture(slot::eye, flagged_eye_, HostSampler::None);
            break;
        case Target::FlaggedFamily:
            drawing_.begin_pass(
                {.colour = {picture_}, .second_colour = {flagged_eye_}, .depth = {flagged_depth_}});
            drawing_.bind_texture(slot::eye, plain_eye_, HostSampler::None);
            break;
    }
}

void SceneRenderer::draw_solid(std::span<const MeshDraw> draws, bool families) {
    for (const MeshDraw& draw : draws) {
        // The draws keep their order, so each change between flagged and plain meshes switches the
        // pass.
        const Target family = draw.flagged ? Target::FlaggedFamily : Target::PlainFamily;
        draw_into(families ? family : Target::Scene);
        draw_mesh(draw, draw.scissor);
    }
}

void SceneRenderer::draw_translucent(std::span<const MeshDraw> draws, DrawnScene::Group& group) {
    // The solid pass must end first, because its depth buffer is now read as a texture. The next
    // solid batch opens a new pass, which keeps the depth.
    draw_into(Target::None);
    const auto draw_all = [&](const Area& area) {
        drawing_.bind_texture(slot::solid_depth, depth_, HostSampler::None);
        if (group.families) {
            drawing_.bind_texture(slot::eye, plain_eye_, HostSampler::None);
            drawing_.bind_texture(slot::flagged_eye, flagged_eye_, HostSampler::None);
        }
        for (const MeshDraw& draw : draws) {
            const Area scissor = common_area(draw.scissor, area);
            if (!is_empty(scissor)) draw_mesh(draw, scissor);
        }
    };
    if (peeling_) {
        times_.mark(Stage::TranslucentSorted);
        peeling_->blend(picture_, [&] { draw_all(group.translucent); });
        return;
    }
    // Each band is gathered and blended before the next one, so the lists need room for the
    // fullest band and not for the whole group.
    for (const Area& band : lists_->bands_of(group.translucent)) {
        times_.mark(Stage::TranslucentCollected);
        lists_->gather(picture_, [&] { draw_all(band); });
        // Stores a handle, not the number itself. take_most_fragments() reads the result later, so
        // drawing doesn't wait for it here.
        group.fragments.push_back(lists_->request_count());
        times_.mark(Stage::TranslucentSorted);
        lists_->blend(picture_, band);
    }
}

void SceneRenderer::draw_mesh(const MeshDraw& draw, const Area& scissor) {
    drawing_.set_scissor(scissor);
    drawing_.bind_uniform_block(0, blocks_, draw.view_block, sizeof(ViewBlock));
    // Meshes without lights have no valid offset here, so slot 1 keeps what was bound before.
    if (draw.lights_block != MeshDraw::no_lights)
        drawing_.bind_uniform_block(1, blocks_, draw.lights_block, sizeof(LightsBlock));
    drawing_.bind_uniform_block(2, blocks_, draw.mesh_block, sizeof(MeshBlock));
    if (draw.textured) drawing_.bind_texture(slot::texture, draw.texture, draw.sampler);
    drawing_.draw_indexed(draw.pipeline, draw.first_index, draw.indices);
}

}  // namespace ivra::hikaru
