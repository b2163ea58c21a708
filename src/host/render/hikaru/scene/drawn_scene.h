// A display list prepared for the graphics card. It holds all that its draws need, so that it can be drawn
// again after textures and state have changed.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <vector>

#include "host/render/drawing.h"
#include "host/render/fragment_lists.h"
#include "machine/hikaru/gpu/display_list.h"

namespace ivra::hikaru {

// One draw call. Its uniform blocks are offsets in DrawnScene::blocks.
struct MeshDraw {
    static constexpr uint32_t no_lights = 0xFFFFFFFF;

    Pipeline pipeline;
    uint32_t view_block = 0, lights_block = no_lights, mesh_block = 0;
    bool textured = false;
    HostTexture texture = HostTexture::None;  // None: the texels could not be read
    HostSampler sampler = HostSampler::None;
    Area scissor;
    uint32_t first_index = 0, indices = 0;
    // True if the mesh writes depths and belongs to the flagged depth family. These are the meshes that have
    // flagged_bit in their depth codes.
    bool flagged = false;
};

struct DrawnScene {
    struct Batch {  // the polygons of one type in one group of viewports
        PolygonType type;
        uint32_t first_draw, draws;
        uint32_t meshes, triangles;
    };
    struct Group {
        std::vector<Batch> batches;       // in the order they are drawn
        bool families = false;            // has two depth families; depth biases count only within a family
        Area translucent;                 // where its translucent polygons can be
        std::vector<uint32_t> fragments;  // readbacks: how many fragments each band has
    };

    std::shared_ptr<const DisplayList> list;  // null: not drawn yet, or finished
    std::array<Group, DisplayList::groups> groups;
    std::vector<MeshDraw> draws;
    std::vector<uint8_t> blocks;
    FragmentRoom fragment_room;  // the room for fragments when the scene was drawn
};

}  // namespace ivra::hikaru
