// A display list prepared for the graphics card. It can be drawn again even after the game has changed
// textures and state.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <vector>

#include "host/render/drawing.h"
#include "host/render/fragment_lists.h"
#include "machine/hikaru/gpu/display_list.h"

namespace ivra::hikaru {

// One draw call. `view_block`, `lights_block` and `mesh_block` are offsets in DrawnScene::blocks.
struct MeshDraw {
    static constexpr uint32_t no_lights = 0xFFFFFFFF;

    Pipeline pipeline;
    uint32_t view_block = 0, lights_block = no_lights, mesh_block = 0;
    bool textured = false;
    HostTexture texture = HostTexture::None;  // None if there is no valid texture
    HostSampler sampler = HostSampler::None;
    Area scissor;
    uint32_t first_index = 0, indices = 0;
    // True if the mesh writes depths and has flagged_bit in its depth code.
    bool flagged = false;
};

struct DrawnScene {
    struct Batch {  // the polygons of one type in one group of viewports
        PolygonType type;
        uint32_t first_draw, draws;
        uint32_t meshes, triangles;
    };
    struct Group {
        std::vector<Batch> batches;       // in drawing order
        bool families = false;            // true if there are two depth families, see depth_code()
        Area translucent;                 // the area where translucent polygons can be
        std::vector<uint32_t> fragments;  // readbacks of the number of fragments in each band
    };

    std::shared_ptr<const DisplayList> list;  // null before the scene is drawn and after it is finished
    std::array<Group, DisplayList::groups> groups;
    std::vector<MeshDraw> draws;
    std::vector<uint8_t> blocks;
    FragmentRoom fragment_room;  // the room for fragments when the scene was drawn
};

}  // namespace ivra::hikaru
