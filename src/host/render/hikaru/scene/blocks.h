// The uniform blocks of the mesh shaders, filled from a display list. host/shaders/mesh.glsl declares the
// same blocks.
#pragma once

#include <array>
#include <cstdint>
#include <optional>

#include "host/render/drawing.h"
#include "machine/hikaru/gpu/display_list.h"

namespace ivra::hikaru {

// The size at which a scene is drawn. It can be larger than the board's picture, and wider.
struct SceneSize {
    uint32_t scale = 1;
    uint32_t widen = 0;  // columns added on each side, before scaling

    uint32_t width() const { return scale * (screen_width + 2 * widen); }
    uint32_t height() const { return scale * screen_height; }
    bool operator==(const SceneSize&) const = default;
};

// The texture slots, numbered as in the shaders.
namespace slot {
constexpr uint32_t texture = 0, eye = 1, flagged_eye = 2, solid_depth = 3, peel_last = 4, below = 5,
                   blended = 6, blended_last = 7, layer = 8, layer_info = 9;
}

using Vec2 = std::array<float, 2>;
using Vec3 = std::array<float, 3>;
using Vec4 = std::array<float, 4>;

struct ViewBlock {
    std::array<Vec4, 4> projection{};  // columns
    Vec2 fog{}, cue{};                 // the depth where the effect begins, and how fast it grows from there
    Vec3 fog_colour{};
    float unused = 0;
    Vec3 ambient{};
    float unused_too = 0;
};

struct LightsBlock {
    struct Light {
        Vec3 position{};
        float ambient = 0;  // how much of the light also reaches surfaces that face away from it
        Vec3 direction{};
        float unused = 0;
        Vec3 colour{};
        float unused_too = 0;
        Vec3 spot{};
        float unused_as_well = 0;
        Vec2 extents{}, cone{};
        std::array<float, 16> table{};  // a spotlight's strength, from the rim of its cone to the middle
    };
    std::array<Light, 4> lights;
};

struct MeshBlock {
    Modelview modelview, second_modelview;
    float depth_scale = 1;  // multiplies all depths, without moving the mesh in the picture
    float sort_scale = 1;   // like depth_scale, but only for the order of translucent fragments
    float alpha_ref = -1;   // fragments with this alpha or less are not drawn
    float weigh_by_alpha = 0;
    uint32_t pattern = 0xFFFF;
    uint32_t order = 0;  // the number of translucent triangles before this mesh in its group
    uint32_t blend_mode = 0;
    uint32_t snap = 0;
    float scale = 1;
    // The depth family of a translucent mesh (see depth_code()):
    //     -1  flagged family
    //     1   plain family
    //     0   none: the mesh is solid, or its group has no depth families
    float family = 0;
    std::array<uint32_t, 2> unused{};
};

// Returns a viewport's projection matrix. The near plane only affects the depths. Some viewports don't have a
// near plane.
std::array<Vec4, 4> projection_of(const Viewport& viewport, uint32_t widen);
ViewBlock view_block(const Viewport& viewport, uint32_t widen, bool ambient);
LightsBlock lights_block(const LightSet& lightset, const LightTable& tables, bool colours);

// The part of the picture that a viewport draws in. Empty if the viewport's sides are swapped or NaN.
std::optional<Area> scissor_of(const Viewport& viewport, const SceneSize& size);
bool is_mirrored(const Viewport& viewport);  // true if front faces have clockwise corners

// Returns a mesh's depth bias as the board encodes it:
//     bits 0 to 9  the level; a mesh with a higher level counts as nearer
//     bit 10       the depth family; 0: plain, 1: flagged
// Whether a solid mesh hides another mesh depends on their distances. Their levels only matter if both meshes
// belong to the same family.
int32_t depth_code(const Mesh& mesh);
constexpr int32_t flagged_bit = 0x400;

// Says which pixels of each 4 by 4 square are drawn. Bit 0 stands for the top left pixel.
uint32_t pattern_mask(uint32_t pattern);

}  // namespace ivra::hikaru
