// Which shaders are compiled with which defines, besides once without any. Whoever writes a shader with
// variants adds the ones here that between them reach all of its lines.
#pragma once

#include <string>
#include <vector>

#include "host/render/hikaru/mesh_program.h"

namespace ivra {

struct ShaderVariant {
    std::string file, defines;
};

// Every light is of another type and attenuation, so a few programs reach all lines of the mesh shaders.
inline std::vector<ShaderVariant> mesh_variants() {
    std::vector<ShaderVariant> variants;
    for (uint8_t i = 0; i < 5; ++i) {
        MeshProgramDesc desc;
        desc.has_texture = i < 4;
        desc.has_lighting = true;
        desc.tex_mode = i;
        desc.shading_mode = i % 4;
        desc.alpha_mode = i == 3;
        for (uint8_t light = 0; light < 4; ++light)
            desc.lights[light] = {true, light, uint8_t((light + i) % 5)};
        desc.has_fog = i % 2 == 0;
        desc.has_cue = i % 2 == 1;
        desc.has_pattern = true;
        desc.collect = i == 0 || i == 2;
        desc.families = i == 1;
        desc.native_2d = i == 2 || i == 3;
        const std::string defines = mesh_program_defines(desc);
        variants.push_back({"mesh.vert", defines});
        variants.push_back({"mesh.frag", defines});
        if (desc.collect) variants.push_back({"mesh.frag", defines + "#define PEELING 1\n"});
    }
    return variants;
}

inline const std::vector<ShaderVariant> shader_variants = mesh_variants();

}  // namespace ivra
