/*
 * Translates the switches of a mesh program into a compact key, back again, and into #define lines
 * for the shaders. All three go through each_switch(), so one list fixes the names, widths and bit
 * positions. Adding, removing or reordering a switch there changes the meaning of keys that were
 * saved earlier.
 */
#include "host/render/hikaru/scene/mesh_program.h"

#include <type_traits>

#include "base/bytes.h"

namespace ivra::hikaru {

namespace {

// Calls `visit` for every switch. The arguments are the switch's name in the shaders, its width in bits, and
// its value. The first switch is in the lowest bits of the program's key.
template <class Desc, class Visit>
void each_switch(Desc& desc, Visit visit) {
    visit("HAS_TEXTURE", 1, desc.has_texture);
    visit("HAS_LIGHTING", 1, desc.has_lighting);
    visit("SHADING_MODE", 2, desc.shading_mode);
    visit("ALPHA_MODE", 1, desc.alpha_mode);
    visit("TEX_MODE", 3, desc.tex_mode);
    static constexpr const char* light_names[4][3] = {{"HAS_LIGHT0", "LIGHT0_TYPE", "LIGHT0_ATT_TYPE"},
                                                      {"HAS_LIGHT1", "LIGHT1_TYPE", "LIGHT1_ATT_TYPE"},
                                                      {"HAS_LIGHT2", "LIGHT2_TYPE", "LIGHT2_ATT_TYPE"},
                                                      {"HAS_LIGHT3", "LIGHT3_TYPE", "LIGHT3_ATT_TYPE"}};
    // Each light takes six bits, and the switches before them take eight, so light i starts at bit
    // 8 + 6 * i.
    for (size_t i = 0; i < desc.lights.size(); ++i) {
        visit(light_names[i][0], 1, desc.lights[i].on);
        visit(light_names[i][1], 2, desc.lights[i].type);
        visit(light_names[i][2], 3, desc.lights[i].att_type);
    }
    visit("HAS_FOG", 1, desc.has_fog);
    visit("HAS_CUE", 1, desc.has_cue);
    visit("COLLECT", 1, desc.collect);
    visit("HAS_PATTERN", 1, desc.has_pattern);
    visit("NATIVE_2D", 1, desc.native_2d);
    visit("FAMILIES", 1, desc.families);
}

constexpr uint8_t highest_value = 4;  // both `tex_mode` and `att_type` go from 0 to 4

}  // namespace

uint64_t pack_mesh_program_key(const MeshProgramDesc& desc) {
    uint64_t key = 0;
    unsigned at = 0;
    each_switch(desc, [&](const char*, unsigned width, auto value) {
        // The value is widened before the shift, because positions go beyond 31. It is not masked,
        // so a value too large for its width would spill into the next switch. With only
        // has_texture on and tex_mode 3, the key is 1 | 3 << 5, which is 0x61.
        key |= uint64_t{value} << at;
        at += width;
    });
    return key;
}

// Here each_switch() gets a desc that is not const, so the visitor can write the values through
// references.
std::optional<MeshProgramDesc> unpack_mesh_program_key(uint64_t key) {
    MeshProgramDesc desc;
    unsigned at = 0;
    each_switch(desc, [&](const char*, unsigned width, auto& value) {
        value = static_cast<std::remove_reference_t<decltype(value)>>(bits(key, at, width));
        at += width;
    });
    // Refuses keys with bits above the last switch. Three bits can also hold 5 to 7, which neither
    // tex_mode nor att_type uses.
    if (key >> at || desc.tex_mode > highest_value) return {};
    for (const MeshProgramDesc::Light& light : desc.lights)
        if (light.att_type > highest_value) return {};
    return desc;
}

// Switches that are off get a line too, with the value 0. std::to_string() prints the small
// integers as digits, not as characters.
std::string mesh_program_defines(const MeshProgramDesc& desc) {
    std::string lines;
    each_switch(desc, [&](const char* name, unsigned, auto value) {
        lines += std::string("#define ") + name + ' ' + std::to_string(value) + '\n';
    });
    return lines;
}

}  // namespace ivra::hikaru
