// Draws a picture in another size: each pixel is the mean of the texels that it covers.
#if defined(INTO_WINDOW)
WINDOW_ROWS
#endif

TEXTURE(0) sampler2D u_picture;
BLOCK(0) Place {
    vec2 u_corner;
    vec2 u_size;
};

layout(location = 0) out vec4 o_colour;

void main() {
    ivec2 last = textureSize(u_picture, 0) - 1;
    vec2 step = vec2(last + 1) / u_size;  // texels from one pixel to the next
    vec2 pixel = gl_FragCoord.xy - 0.5 - u_corner;
#if defined(INTO_WINDOW)
    pixel.y = u_size.y - 1 - pixel.y;
#endif
    vec2 from = pixel * step, to = from + step;
    ivec2 first = ivec2(floor(from)), end = ivec2(ceil(to));

    vec3 sum = vec3(0);
    for (int y = first.y; y < end.y; ++y) {
        float height = min(to.y, float(y + 1)) - max(from.y, float(y));
        for (int x = first.x; x < end.x; ++x) {
            float width = min(to.x, float(x + 1)) - max(from.x, float(x));
            sum += width * height * texelFetch(u_picture, clamp(ivec2(x, y), ivec2(0), last), 0).rgb;
        }
    }
    o_colour = vec4(sum / (step.x * step.y), 1);
}
