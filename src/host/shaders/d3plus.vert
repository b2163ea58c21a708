#include "d3plus.glsl"

layout(location = 0) in vec2 i_place;
layout(location = 1) in vec4 i_q_depth;
layout(location = 2) in vec4 i_u_v;
layout(location = 3) in vec2 i_v;
layout(location = 4) in uvec2 i_texel_look;
layout(location = 5) in uvec2 i_clip;

layout(location = 0) flat out vec4 v_q_depth;
layout(location = 1) flat out vec4 v_u_v;
layout(location = 2) flat out vec2 v_v;
layout(location = 3) flat out uvec2 v_texel_look;
layout(location = 4) flat out uvec2 v_clip;

void main() {
    vec2 place = i_place - right_and_down;
    POSITION(vec4((place.x + 0.5) / u_half_width, (place.y - picture_low) / half_height - 1, 0, 1));
    v_q_depth = i_q_depth;
    v_u_v = i_u_v;
    v_v = i_v;
    v_texel_look = i_texel_look;
    v_clip = i_clip;
}
