// Prepares a display list for the graphics card: finds the program, textures and state of each mesh.
#pragma once

#include "host/render/board_picture.h"
#include "host/render/drawing.h"
#include "host/render/hikaru/scene/blocks.h"
#include "host/render/hikaru/scene/drawn_scene.h"
#include "host/render/hikaru/scene/mesh_programs.h"
#include "host/render/hikaru/scene/mesh_state.h"
#include "host/render/hikaru/scene/texture_cache.h"
#include "host/render/hikaru/stage_times.h"

namespace ivra::hikaru {

struct SceneSettings {
    SceneSize size;
    UpscaleMode upscale_mode = UpscaleMode::Raw;
    SceneSwitches switches;
};

struct SceneSources {
    const Drawing& drawing;
    MeshPrograms& programs;
    TextureCache& textures;
    StageTimes& times;
};

// Returns a mesh's pipeline, without the depth test and culling.
Pipeline mesh_pipeline(const Drawing& drawing, const MeshProgramDesc& desc, HostProgram program,
                       const Blending& blending);

// Call this only between passes, because it may have to make shader programs and textures.
void build_scene(DrawnScene& scene, const DisplayList& list, const SceneSources& sources,
                 const SceneSettings& settings);

}  // namespace ivra::hikaru
