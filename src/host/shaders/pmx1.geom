#include "pmx1.glsl"
#include "native_2d_box.glsl"

layout(location = 0) in vec2 v_texcoords[];
layout(location = 1) in vec4 v_colour[];
layout(location = 2) in vec4 v_offset[];

layout(location = 0) out vec2 o_texcoords;
layout(location = 1) out vec4 o_colour;
layout(location = 2) out vec4 o_offset;

void main() {
    Triangle triangle = triangle_in_pixels(u_pixels);
    if (triangle.area == 0) return;
    // pmx1.vert has multiplied each corner's colours by the corner's own w. pmx1.frag divides all colours by
    // the box's w, which is the w of corner 0. So `even_weights` changes each corner's factor to the box's w.
    vec3 even_weights = gl_in[0].gl_Position.w /
                        vec3(gl_in[0].gl_Position.w, gl_in[1].gl_Position.w, gl_in[2].gl_Position.w);
    for (int i = 0; i < 4; ++i) {
        vec3 weights = place_box_corner(i, triangle, u_pixels);
        o_texcoords = MIXED(v_texcoords, weights);
        vec3 even = weights * even_weights;
        o_colour = MIXED(v_colour, even);
        o_offset = MIXED(v_offset, even);
        EmitVertex();
    }
}
