#include "pmx1_sorted.glsl"

vec4 blend(vec4 below, uint colour, uint mode) {
    vec3 sum = weighted_sum(below.rgb / 255, unpackUnorm4x8(colour), mode);
    return vec4(floor(clamp(sum, 0, 1) * 255 + 0.5), 255);
}

#include "sort.glsl"
