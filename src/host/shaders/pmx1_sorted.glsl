// The PMX1's sorted fragments. A node's colour has 8 bits a channel, and its depth is negated, so that
// smaller is nearer. Its mode holds the chip's codes:
//
//     bits 0 to 2  the factor for the node's colour
//     bits 3 to 5  the factor for the colour below
//     bits 6 to 8  the depth test
//     bit 9        1: the node's depth is written
#define NODE_COLOUR uint
#include "fragment_lists.glsl"

const uint writes_depth = 1u << 9, leaves_all_below = 1u << 3;

vec3 factor(uint code, vec3 other, float alpha) {
    switch (code & 7u) {
        case 1u: return vec3(1);
        case 2u: return other;
        case 3u: return 1 - other;
        case 4u: return vec3(alpha);
        case 5u: return vec3(1 - alpha);
        case 6u: return vec3(1);  // the picture's alpha, which is always 1
        default: return vec3(0);
    }
}

vec3 weighted_sum(vec3 below, vec4 colour, uint mode) {
    precise vec3 sum = colour.rgb * factor(mode, below, colour.a) + below * factor(mode >> 3, colour.rgb, colour.a);
    return sum;
}

// Does the depth test that `mode` asks for. Bit 6 is set if smaller depths pass the test, bit 7 if equal
// depths pass, and bit 8 if greater depths pass.
bool passes(uint mode, float depth, float below) {
    uint is = depth < below ? 1u : depth == below ? 2u : 4u;
    return (mode >> 6 & is) != 0u;
}
