// Shrinks a picture to GRID texels. Each texel gets the mean colour of its part of the picture.
#if !defined(GRID)
#define GRID ivec2(40, 30)
#endif

TEXTURE(0) sampler2D u_picture;

layout(location = 0) out vec4 o_colour;

void main() {
    ivec2 size = textureSize(u_picture, 0);
    ivec2 share = size / GRID;
    ivec2 first = ivec2(gl_FragCoord.xy) * share;
    vec3 sum = vec3(0);
    // Reads the texture at the corner between four texels, where linear filtering returns their mean.
    for (int y = 0; y < share.y; y += 2) {
        for (int x = 0; x < share.x; x += 2) {
            sum += texture(u_picture, vec2(first + ivec2(x, y) + 1) / vec2(size)).rgb;
        }
    }
    o_colour = vec4(sum / float(share.x * share.y / 4), 1);
}
