#include "gaelco3d.glsl"

layout(location = 0) in vec2 i_place;  // in pixels of the board
layout(location = 1) in vec4 i_z_u;
layout(location = 2) in vec4 i_w_v;
layout(location = 3) in vec2 i_v;
layout(location = 4) in uvec2 i_texel_look;

layout(location = 0) flat out vec4 v_z_u;
layout(location = 1) flat out vec4 v_w_v;
layout(location = 2) flat out vec2 v_v;
layout(location = 3) flat out uvec2 v_texel_look;

void main() {
    POSITION(vec4((i_place.x - 288) / (288 - u_left), 1 - i_place.y / 216, 0, 1));
    v_z_u = i_z_u;
    v_w_v = i_w_v;
    v_v = i_v;
    v_texel_look = i_texel_look;
}
