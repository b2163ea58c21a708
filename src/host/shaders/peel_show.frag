// Writes the blended pixels into the scene. Pixels where nothing was blended stay as they are.
TEXTURE(6) sampler2D u_colour;
TEXTURE(7) sampler2D u_last;

layout(location = 0) out vec4 o_colour;

void main() {
    ivec2 pixel = ivec2(gl_FragCoord.xy);
    if (texelFetch(u_last, pixel, 0).x == 2) discard;
    o_colour = texelFetch(u_colour, pixel, 0) / 255;
}
