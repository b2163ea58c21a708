/*
 * Reduces a frame's display list to short text that can be compared between runs. For each mesh,
 * display_list_lines() follows the mesh's indices into the list's tables, fingerprints each kind
 * of state separately, and adds those values to one fingerprint for the whole list. The hashed
 * data is what the indices refer to, so the same state gives the same value wherever it is stored
 * in the tables.
 */
#include "machine/hikaru/gpu/fingerprint.h"

#include <span>

#include "base/fingerprint.h"
#include "base/text.h"

namespace ivra::hikaru {

namespace {

// The instances use consecutive matrices from `mesh.modelview` on. The projection matrix comes
// from the same array, so its index also counts in `modelviews`.
Fingerprint of_matrices(const DisplayList& list, const Mesh& mesh) {
    Fingerprint print;
    for (uint32_t i = 0; i < mesh.instances; ++i) print.add(list.modelviews[mesh.modelview + i]);
    print.add(list.modelviews[mesh.projection]);
    return print;
}

Fingerprint of_lights(const DisplayList& list, const Mesh& mesh) {
    Fingerprint print;
    const LightSet& lightset = list.lightsets[mesh.lightset];
    for (const Light& light : lightset.lights)
        print.add(light.position, light.direction, light.attenuation, light.diffuse, light.spot, light.cone,
                  light.flags);
    // The light table has the same index as the light set, so entry n of both arrays belongs
    // together.
    print.add(lightset.valid_mask, list.light_tables[mesh.lightset]);
    return print;
}

Fingerprint of_vertices(const DisplayList& list, const Mesh& mesh) {
    Fingerprint print;
    // Adds vertices in drawing order, so a vertex shared by two triangles counts twice. With
    // `first_index` 6 and 2 triangles, it reads indices 6 to 11.
    for (const uint32_t index : std::span(list.indices).subspan(mesh.first_index, 3 * mesh.triangles))
        print.add(list.vertices[index]);
    return print;
}

}  // namespace

std::string framebuffer_line(const Scene& scene) {
    return format_text("FRAMEBUFFER 781=%08X 181=%08X\n", scene.fb_combiner, scene.fb_blending);
}

std::string display_list_lines(const Scene& scene, bool each_mesh) {
    if (!scene.list) return {};
    const DisplayList& list = *scene.list;
    std::string lines;
    Fingerprint whole;
    uint32_t meshes = 0, triangles = 0;
    for (uint32_t kind = 0; kind < list.meshes.size(); ++kind) {
        // `kind` combines two numbers: kind = group * polygon_types + type. So kind =
        // polygon_types is group 1, type 0.
        const uint32_t group = kind / DisplayList::polygon_types;
        const uint32_t type = kind % DisplayList::polygon_types;
        for (uint32_t number = 0; number < list.meshes[kind].size(); ++number) {
            const Mesh& mesh = list.meshes[kind][number];
            // Keep this order in step with `names` below, which labels the values by position.
            const std::array parts = {
                Fingerprint(group, type, mesh.open_address, mesh.close_address, mesh.triangles,
                            mesh.instances, mesh.depth_bias, mesh.pattern, mesh.alpha, mesh.polygon_type,
                            mesh.serial)
                    .value(),
                Fingerprint(list.viewports[mesh.viewport]).value(),
                of_matrices(list, mesh).value(),
                Fingerprint(list.materials[mesh.material]).value(),
                Fingerprint(list.texheads[mesh.texhead]).value(),
                of_lights(list, mesh).value(),
                of_vertices(list, mesh).value(),
            };
            whole.add(parts);
            ++meshes;
            triangles += mesh.triangles;
            // This comes after the totals, so the last line is the same with or without the lines
            // for each mesh.
            if (!each_mesh) continue;
            lines += format_text("LISTMESH %u %u.%u.%u @%08X-%08X tris=%u", mesh.serial, group, type, number,
                                 mesh.open_address, mesh.close_address, mesh.triangles);
            static constexpr const char* names[] = {"m", "vp", "mv", "mat", "tex", "ls", "v"};
            for (size_t i = 0; i < parts.size(); ++i)
                lines += format_text(" %s=%016llx", names[i], static_cast<unsigned long long>(parts[i]));
            lines += '\n';
        }
    }
    // These settings are in the scene, not in the list. Adding them makes a change of clear colour
    // alone change the fingerprint.
    whole.add(scene.clear_colour, scene.fb_blending, scene.fb_combiner);
    return lines + format_text("LISTFP frame=%u fp=%016llx meshes=%u tris=%u\n", scene.frame,
                               static_cast<unsigned long long>(whole.value()), meshes, triangles);
}

}  // namespace ivra::hikaru
