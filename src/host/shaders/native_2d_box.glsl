// Replaces each triangle of a flat piece with a box that covers every board pixel the triangle touches. The
// fragment shader then drops the pixels whose centres lie outside the triangle (native_2d.glsl).
layout(triangles) in;
layout(triangle_strip, max_vertices = 4) out;

layout(location = 7) flat out vec2 o_corner0;
layout(location = 8) flat out vec2 o_corner1;
layout(location = 9) flat out vec2 o_corner2;

float cross2(vec2 a, vec2 b) {
    return a.x * b.y - a.y * b.x;
}

// A triangle. Its corners are in board pixels.
struct Triangle {
    vec2 corners[3], rounded[3];
    float area;
};

Triangle triangle_in_pixels(vec2 board_pixels) {
    Triangle triangle;
    for (int i = 0; i < 3; ++i) {
        vec4 place = gl_in[i].gl_Position;
        triangle.corners[i] = (place.xy / place.w * 0.5 + 0.5) * board_pixels;
        triangle.rounded[i] = floor(triangle.corners[i] * 256 + 0.5) / 256;
    }
    triangle.area = cross2(triangle.corners[1] - triangle.corners[0], triangle.corners[2] - triangle.corners[0]);
    return triangle;
}

// Sets gl_Position to corner `i` of the box. Corners 0 to 3 make a triangle strip. Returns the corner's
// weights for MIXED().
vec3 place_box_corner(int i, Triangle triangle, vec2 board_pixels) {
    vec2 low = floor(min(min(triangle.rounded[0], triangle.rounded[1]), triangle.rounded[2]));
    vec2 high = ceil(max(max(triangle.rounded[0], triangle.rounded[1]), triangle.rounded[2]));
    // The box is wound in the same direction as the triangle.
    bool right = triangle.area > 0 ? (i & 1) != 0 : (i & 2) != 0;
    bool top = triangle.area > 0 ? (i & 2) != 0 : (i & 1) != 0;
    vec2 pixel = vec2(right ? high.x : low.x, top ? high.y : low.y);

    o_corner0 = triangle.rounded[0];
    o_corner1 = triangle.rounded[1];
    o_corner2 = triangle.rounded[2];
    gl_PrimitiveID = gl_PrimitiveIDIn;
    gl_Position = vec4((pixel / board_pixels * 2 - 1) * gl_in[0].gl_Position.w, gl_in[0].gl_Position.zw);

    vec3 weights;
    weights.y = cross2(pixel - triangle.corners[0], triangle.corners[2] - triangle.corners[0]) / triangle.area;
    weights.z = cross2(triangle.corners[1] - triangle.corners[0], pixel - triangle.corners[0]) / triangle.area;
    weights.x = 1 - weights.y - weights.z;
    return weights;
}
#define MIXED(value, weights) (weights.x * value[0] + weights.y * value[1] + weights.z * value[2])
