// Draws the Hikaru's display lists: all meshes of a list into one picture, in the board's order.
//
//     SceneRenderer scenes(drawing, times);
//     scenes.prepare_programs(lists, progress);
//     scenes.set_size({scale, widen});
//     scenes.draw(scene, list, textures, picture);
//     ...
//     if (scenes.lacks_fragments(scene)) scenes.draw_again(scene, picture);  // a frame later
//
// Translucent fragments are collected in lists of a limited size. Their number is known only a frame later.
// If they did not fit, the lists grow, and the scene is drawn again.
//
// The picture has the size that was set, and 8 bits a colour. Its alpha says how much of the background still
// shows through: 1 where nothing was drawn.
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

    // Before the size changes, call lacks_fragments() for each scene that was drawn in the old size.
    void set_size(const SceneSize& size);
    const SceneSize& size() const { return settings_.size; }
    void set_upscale_mode(UpscaleMode mode) { settings_.upscale_mode = mode; }
    void set_switches(const SceneSwitches& switches) { settings_.switches = switches; }
    // Makes room for this many translucent fragments. The room grows by itself, and set_size() resets it.
    void size_fragment_lists(uint32_t fragments, uint32_t most = 0xFFFFFFFF);

    // It is best to reuse an old `scene`, which keeps its memory.
    void draw(DrawnScene& scene, std::shared_ptr<const DisplayList> list, TextureCache& textures,
              HostTexture picture);
    // True if there was no room for all of the scene's translucent fragments, but there is more room now. If
    // false, the scene is finished and has released its display list. Waits for the card if it must.
    bool lacks_fragments(DrawnScene& scene);
    // Draws the scene again with the textures that draw() found, until all its translucent fragments fit or
    // their lists cannot grow further.
    void draw_again(DrawnScene& scene, HostTexture picture);

private:
    enum class Target : uint8_t { None, Scene, PlainFamily, FlaggedFamily };

    void make_pictures();
    uint32_t take_count(DrawnScene& scene);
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
    // For each depth family, the distance from the eye and the depth scale of the nearest surface. The
    // flagged family has a depth picture of its own. All three are made when a game first uses families.
    ResizablePicture plain_eye_, flagged_eye_, flagged_depth_;

    // Only one of these exists: depth peeling is for cards without fragment lists.
    std::optional<FragmentLists> lists_;
    std::optional<DepthPeeling> peeling_;

    HostTexture picture_ = HostTexture::None;  // the picture that is being drawn
    Target target_ = Target::None;             // the open pass's target
};

}  // namespace ivra::hikaru
