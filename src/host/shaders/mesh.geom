#include "mesh.glsl"
#include "native_2d_box.glsl"

layout(location = 0) in vec3 v_position[];
layout(location = 1) in vec3 v_normal[];
layout(location = 2) in vec4 v_diffuse[];
layout(location = 3) in vec3 v_ambient[];
layout(location = 4) in vec4 v_specular[];
layout(location = 5) in vec3 v_second[];
layout(location = 6) in vec2 v_texcoords[];

layout(location = 0) out vec3 o_position;
layout(location = 1) out vec3 o_normal;
layout(location = 2) out vec4 o_diffuse;
layout(location = 3) out vec3 o_ambient;
layout(location = 4) out vec4 o_specular;
layout(location = 5) out vec3 o_second;
layout(location = 6) out vec2 o_texcoords;

void main() {
    Triangle triangle = triangle_in_pixels(board_size);
    if (triangle.area == 0) return;
    for (int i = 0; i < 4; ++i) {
        vec3 weights = place_box_corner(i, triangle, board_size);
        o_position = MIXED(v_position, weights);
        o_normal = MIXED(v_normal, weights);
        o_diffuse = MIXED(v_diffuse, weights);
        o_ambient = MIXED(v_ambient, weights);
        o_specular = MIXED(v_specular, weights);
        o_second = MIXED(v_second, weights);
        o_texcoords = MIXED(v_texcoords, weights);
        EmitVertex();
    }
}
