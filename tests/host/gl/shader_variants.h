// The tests compile each shader without any defines, and then with each variant in this file. If a new shader
// has lines inside #if, add variants until every line is compiled.
#pragma once

#include <string>
#include <vector>

#include "host/render/hikaru/scene/mesh_program.h"

namespace ivra {

struct ShaderVariant {
    std::string file, defines;
};

// Together, these samples use every line of the mesh shaders.
inline std::vector<hikaru::MeshProgramDesc> mesh_program_samples() {
    std::vector<hikaru::MeshProgramDesc> samples(5);
    for (uint8_t i = 0; i < samples.size(); ++i) {
        hikaru::MeshProgramDesc& desc = samples[i];
        desc.has_texture = i < 4;
        desc.has_lighting = true;
        desc.tex_mode = i;
        desc.shading_mode = i % 4;
        desc.alpha_mode = i == 3;
        for (uint8_t light = 0; light < 4; ++light)
            desc.lights[light] = {true, light, static_cast<uint8_t>((light + i) % 5)};
        desc.has_fog = i % 2 == 0;
        desc.has_cue = i % 2 == 1;
        desc.has_pattern = true;
        desc.collect = i == 0 || i == 2;
        desc.families = i == 1;
        desc.native_2d = i == 2 || i == 3;
    }
    return samples;
}

inline std::vector<ShaderVariant> mesh_variants() {
    std::vector<ShaderVariant> variants;
    for (const hikaru::MeshProgramDesc& desc : mesh_program_samples())
        for (const char* file : {"mesh.vert", "mesh.frag"})
            variants.push_back({file, mesh_program_defines(desc)});
    return variants;
}

inline const std::vector<ShaderVariant> shader_variants = [] {
    std::vector<ShaderVariant> variants = mesh_variants();
    variants.push_back({"scaled_picture.frag", "#define INTO_WINDOW 1\n"});
    variants.push_back({"glow_means.frag", "#define GRID ivec2(20, 15)\n"});
    variants.push_back({"backdrop_blur.frag", "#define ALONG ivec2(0, 1)\n"});
    variants.push_back({"d3plus.frag", "#define LATE 1\n"});
    variants.push_back({"d3plus.frag", "#define PANELS 1\n"});
    variants.push_back({"pmx1.frag", "#define SORTED 1\n"});
    variants.push_back({"pmx1.frag", "#define NATIVE_2D 1\n"});
    return variants;
}();

}  // namespace ivra
