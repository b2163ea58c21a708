// The switches that choose a mesh's program, as set by its material, texture, lights and viewport. Packed
// into 38 bits, they are the program's key in lists and caches.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>

namespace ivra::hikaru {

struct MeshProgramDesc {
    struct Light {
        bool on = false;
        uint8_t type = 0;  // 0: directional, 1: with a position, 2: a spot, 3: the same everywhere
        // How strength depends on distance: 0 linear, 1 squared, 2 and 3 their reciprocals, 4 constant.
        uint8_t att_type = 0;

        bool operator==(const Light&) const = default;
    };

    bool has_texture = false, has_lighting = false;
    uint8_t shading_mode = 0;
    uint8_t alpha_mode = 0;
    uint8_t tex_mode = 0;
    std::array<Light, 4> lights;
    bool has_fog = false, has_cue = false;
    bool collect = false;  // translucent fragments are gathered, to be blended in order
    bool has_pattern = false;
    bool native_2d = false;  // a flat piece, drawn on the board's own pixels
    bool families = false;   // can be hidden by meshes of both depth families

    bool operator==(const MeshProgramDesc&) const = default;
};

uint64_t pack_mesh_program_key(const MeshProgramDesc& desc);
std::optional<MeshProgramDesc> unpack_mesh_program_key(uint64_t key);  // empty if the key is invalid

std::string mesh_program_defines(const MeshProgramDesc& desc);  // a #define line for each switch

}  // namespace ivra::hikaru
