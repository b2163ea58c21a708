// Draws a display list of the Hikaru into a picture.
//
//     SceneRenderer scenes(drawing, times);
//     scenes.prepare_programs(lists, progress);
//     scenes.set_size({scale, widen});
//     scenes.draw(scene, list, textures, picture);
//     ...
//     if (scenes.lacks_fragments(scene)) scenes.draw_again(scene, picture);  // a frame later
//
// The card has room for a limited number of translucent fragments. It counts them while it draws, and the
// result is ready a frame later. If they did not all fit, lacks_fragments() makes more room, and the scene
// must be drawn again.
//
// The picture must have the size from set_size(), with 8 bits per channel. Its alpha says how much of the
// background still shows through, and is 1 where nothing was drawn.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <span>

#include "host/render/board_picture.h"
#include "host/render/drawing.h"
#include "host/render/fragment_lists.h"
#include "host/render/hikaru/scene/builder.h"
#include "host/render/hikaru/scene/depth_peeling.h"
#include "host/render/hikaru/scene/drawn_scene.h"
#include "host/render/hikaru/scene/mesh_programs.h"
#include "host/render/hikaru/stage_times.h"
#include "host/render/owned.h"
#include "host/render/program_lists.h"
#include "host/render/resizable_picture.h"
#include "machine/hikaru/gpu/display_list.h"

namespace ivra::hikaru {

class SceneRenderer {
public:
    SceneRenderer(Drawing& drawing, StageTimes& times);

    // Builds the programs that a game is known to need.
    void prepare_programs(const ProgramLists& lists, const BoardPicture::Progress& progress);

    // Before you change the size, call lacks_fragments() for the scenes that were drawn in the old size.
    void set_size(const SceneSize& size);
    const SceneSize& size() const { return settings_.size; }
    void set_upscale_mode(UpscaleMode mode) { settings_.upscale_mode = mode; }
    void set_switches(const SceneSwitches& switches) { settings_.switches = switches; }
    // For tests. Sets how many translucent fragments fit at first, and how many can fit at most. A new
    // picture size resets both numbers.
    void size_fragment_lists(uint32_t fragments, uint32_t most = 0xFFFFFFFF);

    // Reuse an old `scene` if possible, because this saves allocating memory.
    void draw(DrawnScene& scene, std::shared_ptr<const DisplayList> list, TextureCache& textures,
              HostTexture picture);
    // True if some translucent fragments did not fit, and there is more room now. Call draw_again() in this
    // case. If false, the scene is finished, and its display list is released. May wait for the card.
    bool lacks_fragments(DrawnScene& scene);
    // Draws the scene again with the same textures. If some translucent fragments still don't fit, makes more
    // room and repeats this. Gives up when the card has no more room.
    void draw_again(DrawnScene& scene, HostTexture picture);

private:
    enum class Target : uint8_t { None, Scene, PlainFamily, FlaggedFamily };

    void make_pictures();
    uint32_t take_most_fragments(DrawnScene& scene);
    bool gets_more_room(const DrawnScene& scene, uint32_t wanted);

    // --- passes.cpp
    void draw_scene(DrawnScene& scene, HostTexture picture);
    void begin_group(bool families);
    void draw_into(Target target);
    void draw_solid(std::span<const MeshDraw> draws, bool families);
    void draw_translucent(std::span<const MeshDraw> draws, DrawnScene::Group& group);
    void draw_mesh(const MeshDraw& draw, const Area& scissor);

    Drawing& drawing_;
    StageTimes& times_;
    MeshPrograms programs_;
    SceneSettings settings_;

    const Owned<HostBuffer> vertices_, indices_, blocks_;
    ResizablePicture depth_;
    // Only needed for groups with two depth families, plain and flagged:
    //     plain_eye_, flagged_eye_  distance and depth scale of the family's nearest surface at each pixel
    //     flagged_depth_            the flagged family's depth buffer; the plain family uses depth_
    ResizablePicture plain_eye_, flagged_eye_, flagged_depth_;

    // Cards without fragment lists use depth peeling instead, so either `lists_` or `peeling_` is empty.
    std::optional<FragmentLists> lists_;
    std::optional<DepthPeeling> peeling_;

    HostTexture picture_ = HostTexture::None;  // the picture that is being drawn
    Target target_ = Target::None;             // what the current pass draws into
};

}  // namespace ivra::hikaru
