// The uniform blocks for the PMX1's triangles. They must match the structs in
// host/render/pmx1/scene_blocks.h.
BLOCK(0) Scene {
    vec3 u_fog_colour;
    float u_fog_density;
    vec3 u_vertex_fog_colour;
    float u_nearest;  // the largest 1/W
    vec2 u_pixels;    // the picture's size in pixels of the chip
    float u_scale;
};
BLOCK(1) Batch {
    uint u_has_texture, u_use_alpha, u_ignore_texture_alpha, u_add_offset;
    uint u_shading, u_fog;
    float u_lod_bias;
    // Only for sorted batches:
    uint u_order;              // the first triangle's number
    uint u_mode;               // how fragments are blended, and their depth test
    uint u_tests_depth_later;  // 1: pmx1_depth.frag tests depths after all fragments have been gathered
};
