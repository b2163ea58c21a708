/*
 * Derives shader switches and blending from a mesh's material, texture, lights and viewport.
 * mesh_program_of() leaves switches at their defaults when they have no effect, so that meshes
 * share programs. mesh_blending_of() chooses the blending for one mesh, and mesh_blendings_of()
 * runs it over the possible modes to list what a program can meet.
 */
#include "host/render/hikaru/scene/mesh_state.h"

#include <algorithm>

#include "base/bytes.h"

namespace ivra::hikaru {

namespace {

bool is_blended(PolygonType type) {
    return type == PolygonType::Background || type == PolygonType::Translucent;
}

MeshProgramDesc::Light light_of(const Light& light) {
    // True only if all the given flags are set, so a spotlight needs both SpotSet and ConeOn.
    const auto has = [&](uint32_t flags) { return (light.flags & flags) == flags; };
    MeshProgramDesc::Light desc = {.on = true, .att_type = static_cast<uint8_t>(light.attenuation_type())};
    if (has(Light::PositionSet)) desc.type = has(Light::SpotSet | Light::ConeOn) ? 2 : 1;

    constexpr std::array<float, 2> at_full_strength = {1, 1};
    // Attenuation type 0 with the values 1 and 1 is treated as constant strength. Such a light no
    // longer depends on distance, so a direction, if set, takes precedence over the type chosen
    // from the position. A direction of all zeros gives type 3.
    if (light.attenuation_type() != 0 || light.attenuation != at_full_strength) return desc;
    desc.att_type = 4;
    constexpr std::array<float, 3> nowhere = {0, 0, 0};
    if (has(Light::DirectionSet)) desc.type = light.direction == nowhere ? 3 : 0;
    return desc;
}

}  // namespace

// Debugging switches that are off have the same effect as a mesh without that feature.
MeshProgramDesc mesh_program_of(const DisplayList& list, const Mesh& mesh, const SceneSwitches& switches) {
    const uint32_t material = list.materials[mesh.material].word_881;
    const Viewport& viewport = list.viewports[mesh.viewport];
    const LightSet& lightset = list.lightsets[mesh.lightset];
    const bool blended = is_blended(static_cast<PolygonType>(mesh.polygon_type));

    MeshProgramDesc desc;
    desc.has_pattern = (mesh.pattern & 0xF) != 0;
    desc.alpha_mode = bit(material, 20);
    desc.has_texture = bit(material, 19) && switches.textures;
    if (desc.has_texture) {
        // The top three bits choose the entry: 4 gives mode 3 and 5 gives mode 4, while 3, 6 and 7
        // fall back to mode 0.
        static constexpr std::array<uint8_t, 8> modes = {0, 1, 2, 0, 3, 4, 0, 0};
        desc.tex_mode = modes[list.texheads[mesh.texhead].word_2C1 >> 29];
    }

    const uint32_t shading = bits(material, 16, 2);
    // lights_off() has one bit for each of the four lights, so 0xF means that none is left on.
    desc.has_lighting = shading != 0 && lightset.lights_off() != 0xF && switches.lighting;
    if (desc.has_lighting) {
        desc.shading_mode = static_cast<uint8_t>(shading);
        for (uint32_t i = 0; i < desc.lights.size(); ++i)
            if (!bit(lightset.lights_off(), i)) desc.lights[i] = light_of(lightset.lights[i]);
    }

    // The viewport decides between depth cue and fog, so a mesh never gets both. Blended polygons
    // get no cue, which mesh_blendings_of() relies on.
    if (viewport.queue_behind)
        desc.has_cue = viewport.queue_type == 0 && viewport.queue_p > 0 && viewport.queue_q > 0 && !blended &&
                       switches.fog;
    else
        desc.has_fog = bit(material, 18) && switches.fog;
    return desc;
}

MeshBlending mesh_blending_of(const Material& material, PolygonType type, bool has_cue) {
    // In a scene's picture, alpha is 1 where nothing was drawn, and 0 where the background is covered.
    using enum Factor;
    // The factors are those for source colour, target colour, source alpha and target alpha. With
    // `fades`, a fragment of alpha 0.25 over an empty pixel leaves 0.75 in the picture's alpha.
    // `replaces` and `multiplies` always leave 0.
    constexpr Blending replaces = {One, Zero, Zero, Zero};
    constexpr Blending fades = {SourceAlpha, OneMinusSourceAlpha, Zero, OneMinusSourceAlpha};
    constexpr Blending covers = {One, OneMinusSourceAlpha, Zero, OneMinusSourceAlpha};
    constexpr Blending multiplies = {TargetColour, Zero, Zero, Zero};
    constexpr Blending adds = {One, One, Zero, OneMinusSourceAlpha};
    if (!is_blended(type)) return {.blending = has_cue ? fades : replaces};

    static constexpr std::array<Blending, 4> blendings = {covers, multiplies, adds, covers};
    const uint32_t mode = bits(material.word_A81, 16, 2);
    // Modes 0 and 2 have bit 16 clear, so their colour is multiplied by alpha first. This is
    // needed because `covers` and `adds` take the source colour at full weight.
    return {.blending = blendings[mode], .mode = mode, .weigh_by_alpha = !bit(material.word_A81, 16)};
}

std::vector<Blending> mesh_blendings_of(const MeshProgramDesc& desc) {
    // Collected fragments are blended later, so the draw itself needs just the default blending.
    if (desc.collect) return {Blending{}};
    // An empty material will do, because opaque polygons ignore it.
    std::vector<Blending> all = {mesh_blending_of({}, PolygonType::Opaque, desc.has_cue).blending};
    // Programs with a depth cue or with depth families never draw background polygons. All other programs
    // also need the blendings of background polygons.
    if (desc.has_cue || desc.families) return all;
    // Puts each mode into the bits that mesh_blending_of() reads. Modes 0 and 3 give the same
    // blending, so the result has four entries: one for solid polygons and three for background
    // polygons.
    for (uint32_t mode = 0; mode < 4; ++mode) {
        Material material{};
        material.word_A81 = mode << 16;
        const Blending blending = mesh_blending_of(material, PolygonType::Background, false).blending;
        if (std::ranges::find(all, blending) == all.end()) all.push_back(blending);
    }
    return all;
}

}  // namespace ivra::hikaru
