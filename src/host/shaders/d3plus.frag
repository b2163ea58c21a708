// Computes what the 3D chip would show at each pixel of an upscaled picture. LATE is defined for the pass
// that draws DrawKind::Late, and PANELS for the pass that draws DrawKind::Panel.
#include "d3plus.glsl"

TEXTURE(0) usampler2D u_sheet;     // each row holds two rows of the chip's texture
TEXTURE(1) usampler2D u_tables;    // copies of the transparency table, which has a bit for each texel
TEXTURE(2) usampler2D u_palettes;  // copies of the palettes
#if defined(LATE)
TEXTURE(3) sampler2D u_before;  // the picture before the first late piece
#elif defined(PANELS)
TEXTURE(3) sampler2D u_depths;
TEXTURE(4) sampler2D u_untested_depths;
#endif

layout(location = 0) flat in vec4 v_q_depth;
layout(location = 1) flat in vec4 v_u_v;
layout(location = 2) flat in vec2 v_v;
layout(location = 3) flat in uvec2 v_texel_look;
layout(location = 4) flat in uvec2 v_clip;

layout(location = 0) out vec4 o_colour;

const uint whole_pixels = 0x20000u;
const float farthest = 18446744073709551616.0;  // no piece is that far away

float value_at(vec3 plane, vec2 place) {
    precise float value = (plane.x * place.x + plane.y * place.y) + plane.z;
    return value;
}

// Unpacks two signed 16-bit numbers. The first number is in the lower half of `both`.
vec2 sides(uint both) {
    return vec2(int(both << 16) >> 16, int(both) >> 16);
}

// Returns value / q, rounded down. A card's division can be slightly wrong, so the result is checked and
// corrected.
int whole(float value, float q) {
    precise float number = floor(value / q);
    precise float here = number * q, next = (number + 1) * q;
    if (q > 0 ? next <= value : next >= value)
        number += 1;
    else if (q > 0 ? here > value : here < value)
        number -= 1;
    return int(clamp(number, -1073741824.0, 1073741824.0));
}

bool is_transparent(uvec2 texel, uint table) {
    if (texel.y >= 2048u) return false;
    uint place = table << 19 | texel.y << 8 | (texel.x >> 3 ^ 1u);
    return (texelFetch(u_tables, ivec2(place & 2047u, place >> 11), 0).r >> (texel.x & 7u) & 1u) != 0u;
}

void main() {
    vec2 place = gl_FragCoord.xy * u_step + vec2(-u_half_width - 0.5, picture_low);
    vec2 columns = sides(v_clip.x), rows = sides(v_clip.y);
    uint look = v_texel_look.y;
    vec2 board_pixel = vec2(floor(place.x + right_and_down.x + 0.5), ceil(place.y + right_and_down.y - 0.5));
    if ((look & whole_pixels) != 0u)
        place = clamp(board_pixel, vec2(columns.x, rows.x), vec2(columns.y, rows.y));
    else if (board_pixel.x < columns.x || board_pixel.x > columns.y || board_pixel.y < rows.x ||
             board_pixel.y > rows.y)
        discard;

    float q = value_at(v_q_depth.xyz, place);
    if (q == 0) discard;
    float u = value_at(v_u_v.xyz, place), v = value_at(vec3(v_u_v.w, v_v), place);
    if (isnan(u / q) || isinf(u / q) || isnan(v / q) || isinf(v / q)) discard;
    uvec2 first = uvec2(v_texel_look.x & 2047u, v_texel_look.x >> 11);
    uvec2 texel = first + uvec2(whole(u, q), whole(v, q)) & uvec2(2047, 16383);
    if (is_transparent(texel, look >> 14 & 7u)) discard;

    // For depths, the chip ignores the lowest bit of each term.
    vec3 depth_terms = uintBitsToFloat(floatBitsToUint(v_q_depth.xyz) & ~1u);
    precise float depth = v_q_depth.w / value_at(depth_terms, place) / farthest;
    depth = clamp(depth, 0.0, 1.0);
#if defined(PANELS)
    ivec2 pixel = ivec2(gl_FragCoord.xy);
    float below = texelFetch(u_depths, pixel, 0).r;
    if (depth > texelFetch(u_untested_depths, pixel, 0).r) discard;
    if (below <= 1.01 * depth && below >= 0.99 * depth) discard;
#else
    gl_FragDepth = depth;
#endif

    uint number = texelFetch(u_sheet, ivec2(texel.x | (texel.y & 1u) << 11, texel.y >> 1), 0).r;
    uint entry = texelFetch(u_palettes, ivec2(number, look & 1023u), 0).r;
    ivec3 colour = ivec3((uvec3(entry >> 10, entry >> 5, entry) & 31u) * 255u / 31u);
    int opacity = int(look >> 10 & 15u);
#if defined(LATE)
    ivec3 before = ivec3(texelFetch(u_before, ivec2(gl_FragCoord.xy), 0).rgb * 255 + 0.5);
    o_colour = vec4(vec3(before + ((colour - before) * opacity >> 5)) / 255, 1);
#elif defined(PANELS)
    o_colour = vec4(vec3(colour) / 255, float(opacity * 5) / 112);
#else
    o_colour = vec4(vec3(colour) / 255, opacity == 0 ? 1.0 : float(opacity) / 16);
#endif
}
