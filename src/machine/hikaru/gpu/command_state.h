// The state that command lists set. Most of it is kept from one list to the next.
//
// Materials, textures and lights are set up first, and then stored in a table. For example, commands set the
// fields of `current_material`. Another command copies this material into the table `materials`.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <vector>

#include "base/bytes.h"
#include "machine/hikaru/gpu/display_list.h"

namespace ivra::hikaru {

struct CommandState {
    // --- Control flow
    uint32_t pc = 0;             // the address of the next command
    uint32_t sp = 0;             // grows downwards
    uint32_t pattern_stack = 0;  // the patterns saved by the last six calls; the newest is in bits 0 to 4
    bool running = false;

    bool condition = false;
    bool size_mode = false;             // true after an object's size was compared with two limits
    uint32_t bid = 0;                   // the limit that compare_size() has selected; jumps can test it
    std::array<float, 4> lod_vector{};  // a point in eye coordinates, and its distance from the eye
    float lod_threshold = 0;

    // --- For the next mesh
    int16_t depth_bias = 0;
    uint16_t pattern = 0;
    uint32_t polygon_type = 0;
    float polygon_alpha = 0;
    float precision = 0;                              // the scale of positions that are sent as integers
    std::array<std::array<int16_t, 2>, 4> tex_pan{};  // in 1/16 texel; tex_pan[0] is never used

    // --- For the picture
    uint32_t fb_blending = 0, fb_combiner = 0;  // the first words of the blending and combiner commands
    std::array<uint8_t, 4> clear_colour{};

    // --- Viewports and matrices
    std::array<Viewport, 8> viewports{};
    Viewport edited_viewport, active_viewport;
    std::array<Viewport, 32> viewport_stack{};
    uint32_t viewport_depth = 0;

    Modelview matrix_a, matrix_b;
    bool use_product = false;  // true if the modelview is the product of matrix_a and matrix_b
    Modelview matrix_p;

    // --- Materials and textures
    std::vector<Material> materials = std::vector<Material>(0x10000);
    Material current_material;
    uint32_t material_base = 0;
    std::vector<Texhead> texheads = std::vector<Texhead>(0x10000);
    Texhead current_texhead;
    uint32_t texhead_base = 0;
    std::array<uint32_t, 64> alpha_thresholds{};

    // --- Lights
    struct LightNumbers {
        std::array<uint16_t, 4> lights{};
        bool committed = false;
    };
    std::array<LightNumbers, 256> lightsets{};
    LightSet current_lightset;
    std::vector<Light> lights = std::vector<Light>(1024);
    Light current_light;
    uint32_t lightset_base = 0;
    std::array<std::array<uint32_t, 32>, 4> light_table{};

    Modelview modelview() const;

    template <class Visitor>
    void visit_state(Visitor& v);
};

template <class Visitor>
void CommandState::visit_state(Visitor& v) {
    // Saves the bytes of a record. The record must consist of plain numbers and have no padding.
    const auto record = [&](auto& one) { v.memory(writable_bytes_of(std::span(&one, 1))); };
    const auto viewport = [&](Viewport& one) {
        v(one.clip, one.clip_f, one.clip_n, one.clip_f2, one.offset, one.depth_range, one.queue_p,
          one.queue_q, one.queue_mask);
        v.index(one.depth_func, DisplayList::groups);
        v(one.queue_type, one.queue_behind, one.queue_bit16, one.clear_colour, one.ambient);
        v.gap(2);
        v(one.set_flags);
    };

    v(pc, sp, pattern_stack, running, condition, size_mode, bid, lod_vector, lod_threshold);
    v(depth_bias, pattern);
    v.index(polygon_type, DisplayList::polygon_types);
    v(polygon_alpha, precision, tex_pan, fb_blending, fb_combiner, clear_colour);

    for (Viewport& one : viewports) viewport(one);
    viewport(edited_viewport);
    viewport(active_viewport);
    for (Viewport& one : viewport_stack) viewport(one);
    v.index(viewport_depth, viewport_stack.size());
    v(matrix_a.rows, matrix_b.rows, use_product, matrix_p.rows);

    v.memory(writable_bytes_of(materials));
    record(current_material);
    v.memory(writable_bytes_of(texheads));
    record(current_texhead);
    v(material_base, texhead_base, alpha_thresholds);

    for (LightNumbers& set : lightsets) {
        for (uint16_t& light : set.lights) v.index(light, lights.size());
        v(set.committed);
    }
    record(current_lightset);
    v.memory(writable_bytes_of(lights));
    record(current_light);
    v(lightset_base, light_table);
}

}  // namespace ivra::hikaru
