layout(location = 0) in vec2 v_texel;
layout(location = 1) in vec4 v_colour;

TEXTURE(0) sampler2D u_image;

layout(location = 0) out vec4 o_colour;

void main() { o_colour = v_colour * texture(u_image, v_texel); }
