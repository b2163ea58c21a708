// Draws the Hikaru's display lists: all meshes of a list into one picture, in the board's order.
//
//     SceneRenderer scenes(drawing, program_lists, times);
//     scenes.prepare_programs(progress);
//     scenes.set_size(scale, widen);
//     scenes.draw(scene, list, textures, picture);
//     ...
//     if (scenes.lacks_fragments(scene)) scenes.draw_again(scene, picture);  // a frame later
//
// Translucent polygons are collected in lists of a limited size. How many fragments a scene has, the card
// tells a frame later; then there is more room, and a scene that lacks some is drawn again.
//
// A picture has scale * (640 + 2 * widen) by scale * 480 pixels. Its alpha is how much of what lies behind
// the scene still shows: 1 where nothing was drawn.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "host/render/board_picture.h"
#include "host/render/drawing.h"
#include "host/render/hikaru/drawn_scene.h"
#include "host/render/hikaru/stage_times.h"
#include "machine/hikaru/gpu/display_list.h"

namespace ivra {

class HikaruTextureCache;

// What can be left out of a scene, to see what a picture is made of.
struct SceneSwitches {
    bool trace = false;  // prints what is drawn
    bool textures = true, lighting = true, fog = true;
    bool ambient = true, light_colour = true;
    int32_t only_type = -1;  // of polygons; -1: all
};

class SceneRenderer {
public:
    // Files that list the programs a game needs: the one that came with Ivra, and the player's own, which
    // grows. Either may be empty.
    struct ProgramLists {
        std::string shipped, user;
    };

    SceneRenderer(Drawing& drawing, const ProgramLists& lists, StageTimes& times);
    ~SceneRenderer();

    void prepare_programs(const BoardPicture::Progress& progress);

    // Scenes that were drawn before must have been checked, and drawn again if they lacked fragments.
    void set_size(uint32_t scale, uint32_t widen);
    void set_upscale_mode(UpscaleMode mode);
    void set_switches(const SceneSwitches& switches);
    // Room for so many translucent fragments; it grows by itself, and a new size sets it anew.
    void size_fragment_lists(uint32_t fragments);

    // `scene` keeps its memory, so one that was drawn before is best used again.
    void draw(DrawnScene& scene, std::shared_ptr<const HikaruDisplayList> list, HikaruTextureCache& textures,
              HostTexture picture);
    // Whether the scene wanted more fragments than there was room for, and there is more room now. To be
    // asked once after each draw().
    bool lacks_fragments(DrawnScene& scene);
    void draw_again(DrawnScene& scene,
                    HostTexture picture);  // with the textures it had; nothing is missing now
};

}  // namespace ivra
