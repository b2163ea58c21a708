// This text begins every shader, after the version line. Shaders name the slots in which Drawing binds
// things:
//
//     TEXTURE(0) sampler2D u_picture;
//     BLOCK(1) View { mat4 projection; };
//     STORAGE(0) buffer Nodes { Node nodes[]; };
//     IMAGE(0) uimage2D u_heads;
//
// A vertex's position is set with POSITION(place), as in OpenGL with z from -w to w. Values that go from one
// shader to the next, and the results of a fragment shader, have a layout(location = ...).
//
// gl_FragCoord counts rows as the picture does, from the bottom. A fragment shader that draws into the window
// and reads gl_FragCoord begins with WINDOW_ROWS: rows then count from the top, as the window's do.
//
// If only uniforms decide between two results, use mix() instead of a branch: for a branch, Mesa's software
// Vulkan would make a new shader for each draw, and never free it.
//
// PEELING is defined for cards without fragment lists, which have neither STORAGE nor IMAGE.
#if defined(VULKAN)
#define BLOCK(place) layout(std140, set = 0, binding = place) uniform
#define TEXTURE(place) layout(set = 1, binding = place) uniform
#define STORAGE(place) layout(std430, set = 2, binding = place)
#define IMAGE(place) layout(r32ui, set = 2, binding = 4 + place) uniform
#define VERTEX_NUMBER gl_VertexIndex
#define INSTANCE_NUMBER gl_InstanceIndex
#define POSITION(place) gl_Position = vec4((place).xy, ((place).z + (place).w) * 0.5, (place).w)
#define WINDOW_ROWS
#else
#define VERTEX_NUMBER gl_VertexID
#define INSTANCE_NUMBER gl_InstanceID
#define POSITION(place) gl_Position = place
#define WINDOW_ROWS layout(origin_upper_left) in vec4 gl_FragCoord;
#if defined(PEELING)
// GLSL for OpenGL 4.1 cannot name the slot: Ivra reads it from the shader's text when it links the program.
#define BLOCK(place) layout(std140) uniform
#define TEXTURE(place) uniform
#else
#define BLOCK(place) layout(std140, binding = place) uniform
#define TEXTURE(place) layout(binding = place) uniform
#define STORAGE(place) layout(std430, binding = place)
#define IMAGE(place) layout(r32ui, binding = place) uniform
#endif
#endif
