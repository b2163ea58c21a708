// Spreads the colours of the picture's edges outwards. They get softer and darker with distance.
#include "glow.glsl"

TEXTURE(0) sampler2D u_near;
TEXTURE(1) sampler2D u_far;

layout(location = 0) out vec4 o_colour;

const float edge_light = 0.6, window_light = 0.05;

// Reads a texture with smooth filtering (a cubic B-spline), computed from four linear samples.
vec3 smooth_texture(sampler2D picture, vec2 uv) {
    vec2 size = vec2(textureSize(picture, 0));
    vec2 place = uv * size - 0.5;
    vec2 texel = floor(place);
    vec2 f = place - texel;
    vec2 f2 = f * f, f3 = f2 * f;

    vec2 w0 = (1 - f) * (1 - f) * (1 - f) / 6;
    vec2 w1 = (4 - 6 * f2 + 3 * f3) / 6;
    vec2 w2 = (1 + 3 * f + 3 * f2 - 3 * f3) / 6;
    vec2 w3 = f3 / 6;
    vec2 g0 = w0 + w1, g1 = w2 + w3;
    vec2 h0 = (texel - 0.5 + w1 / g0) / size;
    vec2 h1 = (texel + 1.5 + w3 / g1) / size;

    vec3 below = g0.x * texture(picture, h0).rgb + g1.x * texture(picture, vec2(h1.x, h0.y)).rgb;
    vec3 above = g0.x * texture(picture, vec2(h0.x, h1.y)).rgb + g1.x * texture(picture, h1).rgb;
    return g0.y * below + g1.y * above;
}

// Returns the picture's colour at `uv`, after clamping `uv` to the centres of the outermost texels.
vec3 edge_colour(sampler2D picture, vec2 uv) {
    vec2 half_texel = 0.5 / vec2(textureSize(picture, 0));
    return smooth_texture(picture, clamp(uv, half_texel, 1 - half_texel));
}

void main() {
    vec2 uv = (gl_FragCoord.xy - u_picture.xy) / u_picture.zw;
    vec2 outside = max(max(-uv, uv - 1), 0) * u_picture.zw / max(u_band, 1);
    float far = clamp(max(outside.x, outside.y), 0, 1);
    vec3 colour = mix(edge_colour(u_near, uv), edge_colour(u_far, uv), far);
    o_colour = vec4(colour * mix(edge_light, window_light, far), 1);
}
