// Blends a peeled layer over the layers behind it.
#include "translucent_blending.glsl"

TEXTURE(5) sampler2D u_below;   // the scene without the layers
TEXTURE(6) sampler2D u_colour;  // the scene with the layers so far; colours go from 0 to 255
TEXTURE(7) sampler2D u_last;    // depth and order of the last blended fragment; depth 2 if there is none yet
TEXTURE(8) sampler2D u_layer;
// The layer's fragment:
//     x  blend mode
//     y  order
//     z  depth
//     w  1 if there is a fragment, otherwise 0
TEXTURE(9) sampler2D u_info;

layout(location = 0) out vec4 o_colour;
layout(location = 1) out vec4 o_last;

void main() {
    ivec2 pixel = ivec2(gl_FragCoord.xy);
    o_last = texelFetch(u_last, pixel, 0);
    o_colour = o_last.x == 2 ? whole_colour(texelFetch(u_below, pixel, 0)) : texelFetch(u_colour, pixel, 0);
    vec4 info = texelFetch(u_info, pixel, 0);
    if (info.a <= 0.5) return;
    o_colour = blend(o_colour, texelFetch(u_layer, pixel, 0), uint(info.x));
    o_last = vec4(info.z, info.y, 0, 0);
}
