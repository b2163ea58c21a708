// Blurs a picture in one direction.
#if !defined(ALONG)
#define ALONG ivec2(1, 0)
#endif

TEXTURE(0) sampler2D u_picture;

layout(location = 0) out vec4 o_colour;

const float deviation = 4.24;  // texels
const int reach = 12;

void main() {
    ivec2 last = textureSize(u_picture, 0) - 1, here = ivec2(gl_FragCoord.xy);
    vec4 sum = vec4(0);
    for (int i = -reach; i <= reach; ++i) {
        vec3 colour = texelFetch(u_picture, clamp(here + i * ALONG, ivec2(0), last), 0).rgb;
        sum += vec4(colour, 1) * exp(-float(i * i) / (2 * deviation * deviation));
    }
    o_colour = vec4(sum.rgb / sum.a, 1);
}
