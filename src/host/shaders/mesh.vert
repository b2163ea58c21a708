#include "mesh.glsl"

layout(location = 0) in vec3 i_position;
layout(location = 1) in vec3 i_normal;
layout(location = 2) in vec4 i_diffuse;  // colour and alpha
layout(location = 3) in vec3 i_ambient;
layout(location = 4) in vec4 i_specular;  // colour and exponent
layout(location = 5) in vec4 i_second;    // second colour, and flags that say how the vertex moves
layout(location = 6) in vec2 i_texcoords;

layout(location = 0) out vec3 v_position;  // in eye space
layout(location = 1) out vec3 v_normal;
layout(location = 2) out vec4 v_diffuse;
layout(location = 3) out vec3 v_ambient;
layout(location = 4) out vec4 v_specular;
layout(location = 5) out vec3 v_second;
layout(location = 6) out vec2 v_texcoords;

const uint second_modelview = 1u, not_turned = 64u, not_moved = 128u;

// Moves a vertex to the corner of one of the board's pixels, so that edges are in the same place as on the
// board.
vec4 snap(vec4 place) {
    vec2 pixel = (place.xy / place.w * 0.5 + 0.5) * board_size;
    pixel = ceil(floor(pixel * 256 + 0.5) / 256 - 0.5);
    return vec4((pixel / board_size * 2 - 1) * place.w, place.zw);
}

void main() {
    uint moves = uint(i_second.a * 255 + 0.5);
    mat4 modelview = (moves & second_modelview) != 0u ? u_second_modelview : u_modelview;
    mat3 turn = (moves & not_turned) != 0u ? mat3(1) : mat3(modelview);
    v_position = turn * i_position;
    if ((moves & not_moved) == 0u) v_position += modelview[3].xyz;
    v_normal = turn * i_normal;

    v_diffuse = i_diffuse;
    v_ambient = i_ambient;
    v_specular = i_specular;
    v_second = i_second.rgb;
    v_texcoords = i_texcoords;

    vec4 place = u_projection * vec4(v_position * u_depth_scale, 1);
    place = mix(place, snap(place), bvec4(u_snap != 0u));
    POSITION(place);
}
