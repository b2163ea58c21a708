// Begins every program, after the version line. Shaders name the places where Drawing binds things:
//
//     TEXTURE(0) sampler2D u_picture;
//     BLOCK(1) View { mat4 projection; };
//     STORAGE(0) buffer Nodes { Node nodes[]; };
//     IMAGE(0) uimage2D u_heads;
//
// Where the card has no fragment lists, PEELING is defined and there is neither storage nor an image.
#if defined(VULKAN)
#define BLOCK(place) layout(std140, set = 0, binding = place) uniform
#define TEXTURE(place) layout(set = 0, binding = 16 + place) uniform
#define STORAGE(place) layout(std430, set = 0, binding = 32 + place)
#define IMAGE(place) layout(r32ui, set = 0, binding = 40 + place) uniform
#define VERTEX_NUMBER gl_VertexIndex
#elif defined(PEELING)
// OpenGL 4.1 cannot say the place: it is read from this text when the program is linked.
#define BLOCK(place) layout(std140) uniform
#define TEXTURE(place) uniform
#define VERTEX_NUMBER gl_VertexID
#else
#define BLOCK(place) layout(std140, binding = place) uniform
#define TEXTURE(place) layout(binding = place) uniform
#define STORAGE(place) layout(std430, binding = place)
#define IMAGE(place) layout(r32ui, binding = place) uniform
#define VERTEX_NUMBER gl_VertexID
#endif
