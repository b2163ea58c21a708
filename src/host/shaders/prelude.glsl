// Begins every program, after the version line. Shaders name the places where Drawing binds things:
//
//     TEXTURE(0) sampler2D u_picture;
//     BLOCK(1) View { mat4 projection; };
//     STORAGE(0) buffer Nodes { Node nodes[]; };
//     IMAGE(0) uimage2D u_heads;
//
// A vertex's place is OpenGL's, with z from -w to w, and is set with POSITION(place). What passes from one
// shader to the next, and what a fragment shader puts out, has a layout(location = ...).
//
// gl_FragCoord counts rows as the picture does, from the bottom. A fragment shader for the window that asks for
// it begins with WINDOW_ROWS: then it counts from the top, as the window does.
//
// Where uniforms alone choose between much, mix() does it and no branch: Mesa's software Vulkan would make a
// shader of its own for each draw then, and never free it.
//
// Where the card has no fragment lists, PEELING is defined and there is neither storage nor an image.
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
// OpenGL 4.1 cannot say the place: it is read from this text when the program is linked.
#define BLOCK(place) layout(std140) uniform
#define TEXTURE(place) uniform
#else
#define BLOCK(place) layout(std140, binding = place) uniform
#define TEXTURE(place) layout(binding = place) uniform
#define STORAGE(place) layout(std430, binding = place)
#define IMAGE(place) layout(r32ui, binding = place) uniform
#endif
#endif
