// The uniform blocks for a mesh. They must match the structs in host/render/hikaru/scene/blocks.h.
struct Light {
    vec3 position;
    float ambient;
    vec3 direction;
    vec3 colour;
    vec3 spot;
    vec2 extents, cone;
    vec4 table[4];
};

BLOCK(0) View {
    mat4 u_projection;
    vec2 u_fog, u_cue;
    vec3 u_fog_colour;
    vec3 u_ambient;
};
#if HAS_LIGHTING
BLOCK(1) Lights {
    Light u_lights[4];
};
#endif
BLOCK(2) Mesh {
    mat4 u_modelview, u_second_modelview;
    float u_depth_scale, u_sort_scale, u_alpha_ref, u_weigh_by_alpha;
    uint u_pattern, u_order, u_blend_mode, u_snap;
    float u_scale, u_family;
};

const vec2 board_size = vec2(640, 480);
