#include "pmx1.glsl"
#include "native_2d_box.glsl"

layout(location = 0) in vec2 v_texcoords[];
layout(location = 1) noperspective in vec4 v_colour[];
layout(location = 2) noperspective in vec4 v_offset[];

layout(location = 0) out vec2 o_texcoords;
layout(location = 1) noperspective out vec4 o_colour;
layout(location = 2) noperspective out vec4 o_offset;

void main() {
    Triangle triangle = triangle_in_pixels(u_pixels);
    if (triangle.area == 0) return;
    for (int i = 0; i < 4; ++i) {
        vec3 weights = place_box_corner(i, triangle, u_pixels);
        o_texcoords = MIXED(v_texcoords, weights);
        o_colour = MIXED(v_colour, weights);
        o_offset = MIXED(v_offset, weights);
        EmitVertex();
    }
}
