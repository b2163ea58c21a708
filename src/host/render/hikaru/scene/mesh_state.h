// How a mesh of a display list is drawn. This depends on its polygon type and on the state that it uses.
#pragma once

#include <vector>

#include "host/render/drawing.h"
#include "host/render/hikaru/scene/mesh_program.h"
#include "machine/hikaru/gpu/display_list.h"

namespace ivra::hikaru {

// What can be left out of a scene, to see what a picture is made of.
struct SceneSwitches {
    bool trace = false;  // prints what is drawn
    bool textures = true, lighting = true, fog = true;
    bool ambient = true, light_colour = true;
    int32_t only_type = -1;  // the only polygon type that is drawn; -1: all
};

// What all polygons of a type have in common.
struct PolygonState {
    PolygonType type;
    bool depth_write;
    bool depth_bias;
    float alpha_ref;  // fragments with this alpha or less are not drawn
};
// The types in the order in which they are drawn.
inline constexpr PolygonState polygon_states[] = {
    {PolygonType::Background, false, false, 1 / 255.0f},
    {PolygonType::Transparent, true, true, 0.5f},
    {PolygonType::Opaque, true, true, -1},
    {PolygonType::ShadowA, true, true, -1},
    {PolygonType::ShadowB, true, true, -1},
    {PolygonType::Translucent, false, true, 1 / 255.0f},
};

// A mesh's program, except `collect`, `native_2d` and `families`, which depend on more than the mesh.
MeshProgramDesc mesh_program_of(const DisplayList& list, const Mesh& mesh, const SceneSwitches& switches);

struct MeshBlending {
    Blending blending;
    uint32_t mode = 0;            // for translucent fragments: 1 multiplies, 2 adds, others cover
    bool weigh_by_alpha = false;  // multiply the colour by alpha first
};
MeshBlending mesh_blending_of(const Material& material, PolygonType type, bool has_cue);
// All blendings that meshes with this program may have.
std::vector<Blending> mesh_blendings_of(const MeshProgramDesc& desc);

}  // namespace ivra::hikaru
