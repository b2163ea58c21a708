#include "mesh.glsl"

// Translucent fragments must be sorted before they are drawn. They are stored in fragment lists if the card
// supports these lists. Otherwise, they are peeled off in layers.
#if COLLECT && defined(PEELING)
#define PEELS 1
#elif COLLECT
#define LISTS 1
#endif

#if LISTS
#include "fragment_lists.glsl"
STORAGE(1) buffer Counter {
    uint u_count;
};
#endif

TEXTURE(0) sampler2D u_texture;
// The distance and the depth scale of the nearest solid surface in a depth family. Only used if there are two
// families, plain and flagged. Which family a texture describes depends on the mesh that is being drawn:
//
//     mesh            u_eye    u_flagged_eye
//     solid, plain    flagged  unused
//     solid, flagged  plain    unused
//     translucent     plain    flagged
TEXTURE(1) sampler2D u_eye;
TEXTURE(2) sampler2D u_flagged_eye;
TEXTURE(3) sampler2D u_solid_depth;
TEXTURE(4) sampler2D u_peel_last;  // depth and order of the last layer's fragment

layout(location = 0) in vec3 v_position;
layout(location = 1) in vec3 v_normal;
layout(location = 2) in vec4 v_diffuse;
layout(location = 3) in vec3 v_ambient;
layout(location = 4) in vec4 v_specular;
layout(location = 5) in vec3 v_second;
layout(location = 6) in vec2 v_texcoords;

#if !LISTS
layout(location = 0) out vec4 o_colour;
#endif
#if FAMILIES
layout(location = 1) out vec4 o_eye;
#elif PEELS
layout(location = 1) out vec4 o_info;
#endif

// The surface at the fragment.
vec3 position, normal, ambient, second;
vec4 diffuse, specular;
vec4 texel;

// Depths are rounded to 24 bits on every card. Otherwise, surfaces that touch could look different on cards
// that store more bits.
const float depth_steps = 16777215.0;

// A logarithmic depth is precise enough both near the camera and far away.
float logarithmic(float eye_depth) {
    return log2(1 + eye_depth) / 24;
}

#if NATIVE_2D
#include "native_2d.glsl"
#endif

// Reads the surface's data and texel at this fragment. Call this before any fragment is discarded, because it
// needs the neighbouring fragments. Returns false if this fragment must not be drawn.
bool read_surface() {
    bool drawn = true;
    position = v_position;
    normal = v_normal;
    diffuse = v_diffuse;
    ambient = v_ambient;
    specular = v_specular;
    second = v_second;
#if NATIVE_2D
    vec2 by = way_inside(u_scale, drawn);
    position = MOVED(v_position, by);
    normal = MOVED(v_normal, by);
    diffuse = MOVED(v_diffuse, by);
    ambient = MOVED(v_ambient, by);
    specular = MOVED(v_specular, by);
    second = MOVED(v_second, by);
#if HAS_TEXTURE
    texel = textureGrad(u_texture, MOVED(v_texcoords, by), dFdx(v_texcoords), dFdy(v_texcoords));
#endif
#elif HAS_TEXTURE
    texel = texture(u_texture, v_texcoords);
#endif
    return drawn;
}

vec4 base_colour() {
    float alpha = diffuse.a;
#if HAS_TEXTURE
#if ALPHA_MODE
    return vec4(mix(diffuse.rgb, texel.rgb, alpha), texel.a);
#elif TEX_MODE == 1
    return vec4(mix(diffuse.rgb, texel.rgb, texel.a), alpha);
#elif TEX_MODE == 2
    return vec4(texel.rgb * second, texel.a * alpha);
#elif TEX_MODE == 3
    return vec4(diffuse.rgb, texel.a * alpha);
#elif TEX_MODE == 4
    return vec4(mix(diffuse.rgb, second, texel.rgb), texel.a * alpha);
#else
    return vec4(texel.rgb, texel.a * alpha);
#endif
#elif ALPHA_MODE
    return vec4(mix(diffuse.rgb, second, alpha), 1);
#else
    return vec4(diffuse.rgb, alpha);
#endif
}

#if HAS_LIGHTING
const int everywhere = 3, spot = 2, directional = 0;

float attenuation(Light light, int type, float distance) {
    float by_distance = 1;
    if (type == 0) by_distance = distance;
    if (type == 1) by_distance = distance * distance;
    if (type == 2) by_distance = 1 / distance;
    if (type == 3) by_distance = 1 / (distance * distance);
    return type == 4 ? 1.0 : clamp(light.extents.x * (by_distance + light.extents.y), 0, 1);
}

// Looks up a spotlight's strength. The table begins at the rim of the light's cone and ends at the middle.
float spot_strength(Light light, vec3 to_light) {
    float inside = (dot(to_light, normalize(-light.spot)) - light.cone.x) * light.cone.y;
    float where = 15 * clamp(inside, 0, 1);
    if (!(where > 0)) return 0.0;
    int point = min(int(where), 14);
    return mix(light.table[point / 4][point % 4], light.table[(point + 1) / 4][(point + 1) % 4], where - point);
}

void shine(Light light, int type, int attenuation_type, vec3 n, inout vec3 diffuse_sum, inout vec3 specular_sum) {
    if (type == everywhere) {
        diffuse_sum += light.colour;
        return;
    }
    vec3 way = type == directional ? light.direction : light.position - position;
    float distance = length(way);
    vec3 to_light = distance > 0 ? way / distance : vec3(0);
    float strength = attenuation(light, attenuation_type, distance);
    if (type == spot) strength *= spot_strength(light, to_light);

    float facing = dot(n, to_light);
    diffuse_sum += strength * (max(facing, 0) + light.ambient) * light.colour;
    float reflected = dot(reflect(-to_light, n), -normalize(position));
    if (facing > 0 && reflected > 0)
        specular_sum += strength * pow(reflected, 255 * specular.a) * light.colour;
}

vec3 lit(vec3 base) {
    vec3 n = normalize(normal);
    vec3 sum = vec3(0), specular_sum = vec3(0);
#if HAS_LIGHT0
    shine(u_lights[0], LIGHT0_TYPE, LIGHT0_ATT_TYPE, n, sum, specular_sum);
#endif
#if HAS_LIGHT1
    shine(u_lights[1], LIGHT1_TYPE, LIGHT1_ATT_TYPE, n, sum, specular_sum);
#endif
#if HAS_LIGHT2
    shine(u_lights[2], LIGHT2_TYPE, LIGHT2_ATT_TYPE, n, sum, specular_sum);
#endif
#if HAS_LIGHT3
    shine(u_lights[3], LIGHT3_TYPE, LIGHT3_ATT_TYPE, n, sum, specular_sum);
#endif
#if SHADING_MODE == 1
    sum += u_ambient * ambient;
#elif SHADING_MODE == 2
    sum += ambient;
#endif
    vec3 colour = sum * base;
#if SHADING_MODE != 3
    colour += specular_sum * specular.rgb * (255.0 / 64);
#endif
    return colour;
}
#endif

// Fog hides only the surface's colour. A depth cue makes the whole surface transparent.
vec4 fade(vec4 colour) {
    float depth = -position.z;
#if HAS_FOG
    colour.rgb = mix(colour.rgb, u_fog_colour, clamp((depth - u_fog.x) * u_fog.y, 0, 1));
#endif
#if HAS_CUE
    float gone = clamp((depth - u_cue.x) * u_cue.y, 0, 1);
    if (gone >= 1) discard;
    colour.a = 1 - gone;
#endif
    if (u_weigh_by_alpha > 0.5) colour.rgb *= colour.a;
    return colour;
}

#if COLLECT
// True if the nearest solid surface hides the fragment. If surface and fragment belong to different depth
// families, their distances are compared without the depth scales.
bool is_hidden(ivec2 pixel, float depth, float eye_depth) {
    const float a_little = 1.000001;
    // Allows for rounding errors of up to two steps. Cards round stored depths differently, and logarithms of
    // large distances are not exact.
    bool hidden = depth > texelFetch(u_solid_depth, pixel, 0).r + 2 / depth_steps;
    if (u_family != 0) {
        vec2 plain = texelFetch(u_eye, pixel, 0).rg, flagged = texelFetch(u_flagged_eye, pixel, 0).rg;
        bool by_flagged = flagged.x != 0 && (plain.x == 0 || flagged.x <= plain.x);
        if (by_flagged && u_family < 0)
            hidden = eye_depth * u_depth_scale > flagged.x * flagged.y * a_little;
        else if (by_flagged || (plain.x != 0 && u_family < 0))
            hidden = eye_depth > (by_flagged ? flagged.x : plain.x) * a_little;
    }
    return hidden || depth >= 1;
}
#endif

#if LISTS
void gather(ivec2 pixel, vec4 colour, float depth, uint order) {
    uint node = atomicAdd(u_count, 1u);
    if (node >= uint(u_nodes.length())) return;
    u_nodes[node].colour = colour;
    u_nodes[node].depth = depth;
    u_nodes[node].next = imageAtomicExchange(u_heads, pixel, node + 1u);
    u_nodes[node].order = order;
    u_nodes[node].mode = u_blend_mode;
}
#elif PEELS
void gather(ivec2 pixel, vec4 colour, float depth, uint order) {
    vec2 last = texelFetch(u_peel_last, pixel, 0).xy;
    bool comes_after = last.x > depth || (last.x == depth && last.y < float(order));
    if (!comes_after) discard;
    gl_FragDepth = depth * 0.5;
    o_colour = colour;
    o_info = vec4(u_blend_mode, order, depth, 1);
}
#endif

void main() {
    bool drawn = read_surface();
    ivec2 pixel = ivec2(gl_FragCoord.xy);
#if HAS_PATTERN
    drawn = drawn && (u_pattern >> ((3 - (pixel.y & 3)) * 4 + (pixel.x & 3)) & 1u) != 0u;
#endif
    if (!drawn) discard;

    float depth = logarithmic(1 / gl_FragCoord.w);
    float eye_depth = 1 / (gl_FragCoord.w * u_depth_scale);
#if FAMILIES
    float other = texelFetch(u_eye, pixel, 0).r;
    if (other != 0 && eye_depth > other * 1.000001) discard;
    o_eye = vec4(eye_depth, u_depth_scale, 0, 1);
#endif

    vec4 colour = base_colour();
#if HAS_LIGHTING
    colour.rgb = lit(colour.rgb);
#endif
    if (colour.a <= u_alpha_ref) discard;

#if COLLECT
    if (is_hidden(pixel, depth, eye_depth)) discard;
    gather(pixel, clamp(fade(colour), 0, 1), logarithmic(u_sort_scale * eye_depth),
           u_order + uint(gl_PrimitiveID));
#else
    gl_FragDepth = round(depth * depth_steps) / depth_steps;
    o_colour = fade(colour);
#endif
}
