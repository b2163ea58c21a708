// The command list of a full frame, for benchmarks: 30,000 textured and lit triangles in 1,000 meshes, with
// 200 changes of texture, material and lights.
#pragma once

#include "machine/hikaru/gpu/command_list.h"

namespace ivra::hikaru {

// The first two corners of a mesh draw nothing, and each of the 30 that follow completes a strip
// triangle. The look changes with every fifth mesh, which gives 1,000 / 5 = 200 looks, and the
// four meshes in between reuse the state. The modelview differs from mesh to mesh.
inline CommandList full_frame() {
    constexpr uint32_t meshes = 1000, triangles_each = 30, meshes_each_look = 5;
    CommandList list;
    list.viewport().polygons(PolygonType::Opaque);
    for (uint32_t mesh = 0; mesh < meshes; ++mesh) {
        const auto place = static_cast<float>(mesh);
        if (mesh % meshes_each_look == 0) {
            const uint32_t look = mesh / meshes_each_look;
            list.diffuse(static_cast<uint8_t>(look), 0x80, 0xFF).surface({.mode = 1, .textured = true});
            // The texture's place moves by 16 columns with each look and starts again after 64
            // looks, so it stays between 0 and 1008.
            list.texture({.x = look % 64 * 16, .width = 256, .height = 256});
            list.light_attenuation(0, 1, 1).light_direction({0, 0, place}).commit_light(look);
            list.use_lights({look, 0, 0, 0});
        }
        list.modelview({{{1, 0, 0}, {0, 1, 0}, {0, 0, 1}, {place, 0, -10}}});
        for (uint32_t corner = 0; corner < triangles_each + 2; ++corner) {
            // The corners zigzag between y = 0 and y = 1 while x grows by 1 after every second
            // corner: (0, 0), (0, 1), (1, 0), (1, 1).
            const Point point = {static_cast<float>(corner / 2), static_cast<float>(corner % 2), 0};
            list.vertex(point, {0, 0, 1}, {point[0] * 16, point[1] * 16},
                        corner < 2 ? Triangle::None : Triangle::Strip);
        }
    }
    return list.kill();
}

}  // namespace ivra::hikaru
