// This text is put at the start of every shader, after the version line. Its macros declare the textures,
// blocks and buffers that Drawing binds. The number in brackets is the slot:
//
//     TEXTURE(0) sampler2D u_picture;
//     BLOCK(1) View { mat4 projection; };
//     STORAGE(0) buffer Nodes { Node nodes[]; };
//     IMAGE(0) uimage2D u_heads;
//
// Set a vertex's position with POSITION(place). Its z goes from -w to w, as in OpenGL. All other inputs and
// outputs of a shader need a layout(location = ...).
//
// Row 0 of gl_FragCoord is the bottom row of a picture, but the top row of the window. A fragment shader that
// draws into the window and reads gl_FragCoord must therefore begin with WINDOW_ROWS.
//
// If a condition depends only on uniforms, choose the result with mix(), not with a branch. With a branch,
// Mesa's software Vulkan would make a new shader for each draw, and never free it.
//
// PEELING is defined for cards without fragment lists. These cards support neither STORAGE nor IMAGE.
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
// In OpenGL 4.1, a shader cannot declare slot numbers. Instead, Ivra reads them from the shader's text when
// it links the program.
#define BLOCK(place) layout(std140) uniform
#define TEXTURE(place) uniform
#else
#define BLOCK(place) layout(std140, binding = place) uniform
#define TEXTURE(place) layout(binding = place) uniform
#define STORAGE(place) layout(std430, binding = place)
#define IMAGE(place) layout(r32ui, binding = place) uniform
#endif
#endif
