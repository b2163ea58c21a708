// Chooses the shader program and the blending for each mesh of a display list.
#pragma once

#include <vector>

#include "host/render/drawing.h"
#include "host/render/hikaru/scene/mesh_program.h"
#include "machine/hikaru/gpu/display_list.h"

namespace ivra::hikaru {

// Debugging switches that leave parts out of the picture.
struct SceneSwitches {
    bool trace = false;  // prints what is drawn
    bool textures = true, lighting = true, fog = true;
    bool ambient = true, light_colour = true;
    int32_t only_type = -1;  // the only polygon type to draw, or -1 for all types
};

// What all polygons of a type have in common.
struct PolygonState {
    PolygonType type;
    bool depth_write;
    bool depth_bias;
    float alpha_ref;  // fragments with this alpha or less are not drawn
};
// The polygon types in drawing order.
inline constexpr PolygonState polygon_states[] = {
    {PolygonType::Background, false, false, 1 / 255.0f},
    {PolygonType::Transparent, true, true, 0.5f},
    {PolygonType::Opaque, true, true, -1},
    {PolygonType::ShadowA, true, true, -1},
    {PolygonType::ShadowB, true, true, -1},
    {PolygonType::Translucent, false, true, 1 / 255.0f},
};

// Chooses a mesh's program. The caller still has to set `collect`, `native_2d` and `families`.
MeshProgramDesc mesh_program_of(const DisplayList& list, const Mesh& mesh, const SceneSwitches& switches);

struct MeshBlending {
    Blending blending;
    uint32_t mode = 0;            // for translucent fragments: 1 multiplies, 2 adds, 0 and 3 mix by alpha
    bool weigh_by_alpha = false;  // multiply the colour by alpha first
};
MeshBlending mesh_blending_of(const Material& material, PolygonType type, bool has_cue);
// All blendings that this program is used with.
std::vector<Blending> mesh_blendings_of(const MeshProgramDesc& desc);

}  // namespace ivra::hikaru
