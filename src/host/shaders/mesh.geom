// A flat piece in the board's own pixels: each triangle becomes the box of all pixels that it touches, and the
// fragment shader keeps those whose centres it holds.
#include "mesh.glsl"

layout(triangles) in;
layout(triangle_strip, max_vertices = 4) out;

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
layout(location = 7) flat out vec2 o_corner0;
layout(location = 8) flat out vec2 o_corner1;
layout(location = 9) flat out vec2 o_corner2;

float cross2(vec2 a, vec2 b) {
    return a.x * b.y - a.y * b.x;
}

vec2 pixel_of(vec4 place) {
    return (place.xy / place.w * 0.5 + 0.5) * board_size;
}

#define MIXED(value) (weights.x * value[0] + weights.y * value[1] + weights.z * value[2])

void main() {
    vec2 corners[3], rounded[3];
    for (int i = 0; i < 3; ++i) {
        corners[i] = pixel_of(gl_in[i].gl_Position);
        rounded[i] = floor(corners[i] * 256 + 0.5) / 256;
    }
    float area = cross2(corners[1] - corners[0], corners[2] - corners[0]);
    if (area == 0) return;
    vec2 low = floor(min(min(rounded[0], rounded[1]), rounded[2]));
    vec2 high = ceil(max(max(rounded[0], rounded[1]), rounded[2]));

    for (int i = 0; i < 4; ++i) {
        // Wound as the triangle is.
        bool right = area > 0 ? (i & 1) != 0 : (i & 2) != 0;
        bool top = area > 0 ? (i & 2) != 0 : (i & 1) != 0;
        vec2 pixel = vec2(right ? high.x : low.x, top ? high.y : low.y);
        vec3 weights;
        weights.y = cross2(pixel - corners[0], corners[2] - corners[0]) / area;
        weights.z = cross2(corners[1] - corners[0], pixel - corners[0]) / area;
        weights.x = 1 - weights.y - weights.z;

        o_position = MIXED(v_position);
        o_normal = MIXED(v_normal);
        o_diffuse = MIXED(v_diffuse);
        o_ambient = MIXED(v_ambient);
        o_specular = MIXED(v_specular);
        o_second = MIXED(v_second);
        o_texcoords = MIXED(v_texcoords);
        o_corner0 = rounded[0];
        o_corner1 = rounded[1];
        o_corner2 = rounded[2];
        gl_PrimitiveID = gl_PrimitiveIDIn;
        gl_Position = vec4((pixel / board_size * 2 - 1) * gl_in[0].gl_Position.w, gl_in[0].gl_Position.zw);
        EmitVertex();
    }
}
