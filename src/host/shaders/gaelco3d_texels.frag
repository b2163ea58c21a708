// Finds the texel that the board would show at each pixel of an upscaled picture.
#include "gaelco3d.glsl"

TEXTURE(0) usampler2D u_transparent;  // one bit per texel; the leftmost of eight texels is in bit 0

layout(location = 0) flat in vec4 v_z_u;
layout(location = 1) flat in vec4 v_w_v;
layout(location = 2) flat in vec2 v_v;
layout(location = 3) flat in uvec2 v_texel_look;

layout(location = 0) out uvec2 o_texel;
layout(location = 1) out uvec2 o_see_through;

const uint whole_pixels = 0x100u, empty = 0x200u, see_through_bank = 0x7Fu;
const vec2 middle = vec2(288, 215);

// `column` and `row` are in sixteenths of a texel. `row` is counted within the page.
struct Sample {
    uint column, row, page;
};

// Returns a value at `place`. The value is slope.z in the middle of the picture. It changes by slope.x per
// board pixel to the right, and by slope.y per board pixel upwards.
float value_at(vec3 slope, vec2 place) {
    precise float value = slope.y * place.y + slope.z + slope.x * place.x;
    return value;
}
int whole(float value) {
    return isnan(value) ? 0 : int(clamp(value, -1073741824.0, 1073741824.0));
}

Sample sample_at(vec2 place, float w) {
    int u = whole(floor(value_at(v_z_u.yzw, place) / w * 16));
    int v = whole(floor(value_at(vec3(v_w_v.w, v_v), place) / w * 16));
    uint address = v_texel_look.x + uint(v >> 4) * row_texels + uint(u >> 4);
    return Sample((address % row_texels) << 4 | uint(u & 15),
                  (address / row_texels % page_rows) << 4 | uint(v & 15), address & page_mask);
}

bool is_transparent(uint address) {
    if ((address & u_unmasked) != 0u) return false;
    uvec2 place = uvec2(address % row_texels, address / row_texels % page_rows);
    uint texels = texelFetch(u_transparent, ivec2(place.x >> 3, place.y), 0).r;
    return (texels >> (place.x & 7u) & 1u) != 0u;
}

void main() {
    vec2 place = vec2(u_left, 432) + gl_FragCoord.xy * vec2(u_step, -u_step);
    ivec2 pixel = ivec2(floor(place));
    if (u_lines != 2u && uint(pixel.y & 1) != u_lines) discard;
    if ((v_texel_look.y & empty) != 0u) {
        o_texel = uvec2(0, is_empty);
        o_see_through = uvec2(0);
        gl_FragDepth = 1;
        return;
    }

    bool as_board = (v_texel_look.y & whole_pixels) != 0u;
    vec2 at = as_board ? vec2(pixel) : place - 0.5;
    at = vec2(at.x - middle.x, middle.y - at.y);
    vec3 w_slope = v_w_v.xyz;
    float w = value_at(w_slope, at);
    if (!(w > 0)) discard;

    Sample texel = sample_at(at, w);
    if (as_board && (pixel.x & 1) == 1) {
        // The board computes a texture position only for every second pixel. The pixels in between take the
        // mean of their neighbours' positions.
        vec2 left = at - vec2(1, 0), right = at + vec2(1, 0);
        texel = sample_at(left, value_at(w_slope, left));
        Sample next = sample_at(right, value_at(w_slope, right));
        texel.column = (texel.column + next.column) / 2u;
        texel.row = (texel.row + next.row) / 2u;
    }
    uint address = texel.page | (texel.row >> 4) * row_texels | texel.column >> 4;
    if (is_transparent(address)) discard;

    int depth = whole(v_z_u.x / w);
    gl_FragDepth = v_z_u.x < 0 ? float(abs(depth) & 0xFFFF) / 65536 : min(float(depth) / 65536, 1.0);
    uint bank = v_texel_look.y & 0x7Fu;
    o_texel = uvec2(address | bank << 25, (texel.column & 15u) | (texel.row & 15u) << 4);
    o_see_through = bank == see_through_bank ? o_texel | uvec2(0, is_see_through) : uvec2(0);
}
