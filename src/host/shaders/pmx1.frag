#include "pmx1.glsl"
#if SORTED
#include "pmx1_sorted.glsl"
STORAGE(1) buffer Counter {
    uint u_count;
};
#endif

TEXTURE(0) sampler2D u_texture;
// The fog for each step of 1/W. Red is the fog at the start of the step, and alpha is the fog at its end.
TEXTURE(1) sampler2D u_fog_table;
TEXTURE(2) sampler2D u_depth_below;  // the depth of unsorted triangles

layout(location = 0) in vec2 v_texcoords;
layout(location = 1) in vec4 v_colour;
layout(location = 2) in vec4 v_offset;
#if NATIVE_2D
#include "native_2d.glsl"
#endif

#if !SORTED
layout(location = 0) out vec4 o_colour;
#endif

// Looks up the fog for this fragment. The table has 16 steps for `nearness` from 1 to 2, 16 steps from 2 to
// 4, and so on. A float's exponent and the highest four bits of its fraction count exactly these steps.
float table_fog() {
    const uint fraction_bits = 19u;
    float nearness = clamp(gl_FragCoord.w * u_fog_density, 1, 255.9999);
    uint place = floatBitsToUint(nearness) - floatBitsToUint(1.0);
    vec4 ends = texelFetch(u_fog_table, ivec2(place >> fraction_bits, 0), 0);
    return mix(ends.r, ends.a, float(place & ((1u << fraction_bits) - 1u)) / float(1u << fraction_bits));
}

vec4 textured(vec4 colour, vec4 texel) {
    if (u_ignore_texture_alpha != 0u) texel.a = 1;
    switch (u_shading) {
        case 0u: return texel;
        case 1u: return vec4(texel.rgb * colour.rgb, texel.a);
        case 2u: return vec4(mix(colour.rgb, texel.rgb, texel.a), colour.a);
        default: return texel * colour;
    }
}

vec4 fogged(vec4 colour, float vertex_fog) {
    switch (u_fog) {
        case 0u: return vec4(mix(colour.rgb, u_fog_colour, table_fog()), colour.a);
        case 1u: return vec4(mix(colour.rgb, u_vertex_fog_colour, vertex_fog), colour.a);
        case 2u: return colour;
        default: return vec4(u_fog_colour, table_fog());
    }
}

#if SORTED
void gather(vec4 drawn, float depth) {
    uint colour = packUnorm4x8(drawn);
    vec4 packed_colour = unpackUnorm4x8(colour);
    // Skips fragments that would change nothing. Blending is linear, so it is enough to test this with black
    // and white.
    bool leaves_all = weighted_sum(vec3(0), packed_colour, u_mode) == vec3(0) &&
                      weighted_sum(vec3(1), packed_colour, u_mode) == vec3(1);
    if (leaves_all && (u_mode & writes_depth) == 0u) return;

    uint node = atomicAdd(u_count, 1u);
    if (node >= uint(u_nodes.length())) return;
    u_nodes[node].colour = colour;
    u_nodes[node].depth = -depth;
    u_nodes[node].next = imageAtomicExchange(u_heads, ivec2(gl_FragCoord.xy), node + 1u);
    u_nodes[node].order = u_order + uint(gl_PrimitiveID);
    u_nodes[node].mode = u_mode;
}
#endif

void main() {
    vec4 colour = v_colour * gl_FragCoord.w, offset = v_offset * gl_FragCoord.w, texel = vec4(0);
#if NATIVE_2D
    bool is_drawn;
    vec2 by = way_inside(u_scale, is_drawn);
    colour = MOVED(v_colour, by) * gl_FragCoord.w;
    offset = MOVED(v_offset, by) * gl_FragCoord.w;
    vec2 texcoords = MOVED(v_texcoords, by);
    float texels = exp2(u_lod_bias);
    vec2 to_right = dFdx(v_texcoords) * texels, up = dFdy(v_texcoords) * texels;
    if (u_has_texture != 0u) texel = textureGrad(u_texture, texcoords, to_right, up);
    if (!is_drawn) discard;
#else
    if (u_has_texture != 0u) texel = texture(u_texture, v_texcoords, u_lod_bias);
#endif

    if (u_use_alpha == 0u) colour.a = 1;
    if (u_has_texture != 0u) colour = textured(colour, texel);
    if (u_add_offset != 0u) colour.rgb = min(colour.rgb + offset.rgb, 1);
    colour = fogged(colour, offset.a);

    // The nearest fragment's depth can be slightly above 1 because of rounding.
    precise float depth = min(gl_FragCoord.w / u_nearest, 1);
#if SORTED
    bool is_seen = u_tests_depth_later != 0u || passes(u_mode, depth, texelFetch(u_depth_below, ivec2(gl_FragCoord.xy), 0).r);
    if (is_seen) gather(colour, depth);
#else
    gl_FragDepth = depth;
    o_colour = colour;
#endif
}
