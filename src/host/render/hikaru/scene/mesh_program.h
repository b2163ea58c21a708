// The compile-time switches of a mesh's shader program. They depend on the mesh's material, texture, lights
// and viewport. The program's key consists of all switches, packed into 38 bits.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>

namespace ivra::hikaru {

struct MeshProgramDesc {
    struct Light {
        bool on = false;
        uint8_t type = 0;  // 0: directional, 1: point light, 2: spotlight, 3: the same strength everywhere
        // How the strength depends on distance d. 0: d, 1: d * d, 2: 1 / d, 3: 1 / (d * d), 4: constant.
        uint8_t att_type = 0;

        bool operator==(const Light&) const = default;
    };

    bool has_texture = false, has_lighting = false;
    uint8_t shading_mode = 0;
    uint8_t alpha_mode = 0;
    uint8_t tex_mode = 0;
    std::array<Light, 4> lights;
    bool has_fog = false, has_cue = false;
    bool collect = false;  // for translucent meshes: gathers the fragments, which are blended later
    bool has_pattern = false;
    bool native_2d = false;  // for flat pieces that are drawn in the board's own pixels
    bool families = false;   // for solid meshes if there are two depth families

    bool operator==(const MeshProgramDesc&) const = default;
};

uint64_t pack_mesh_program_key(const MeshProgramDesc& desc);
std::optional<MeshProgramDesc> unpack_mesh_program_key(uint64_t key);  // empty if the key is invalid

std::string mesh_program_defines(const MeshProgramDesc& desc);  // a #define line for each switch

}  // namespace ivra::hikaru
