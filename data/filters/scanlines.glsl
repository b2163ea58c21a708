#version 330
// Each scan line and each stripe of the mask covers a whole number of window pixels. Otherwise, windows of some sizes
// would show interference patterns.

#pragma parameter LINES "Depth of the lines" 0.8 0.0 1.0 0.05
#pragma parameter MASK "Depth of the mask" 0.35 0.0 1.0 0.05
uniform float LINES;
uniform float MASK;

#if defined(VERTEX)

uniform mat4 MVPMatrix;
uniform vec2 InputSize, TextureSize;
in vec4 VertexCoord;
in vec2 TexCoord;
out vec2 place;  // from 0 to 1

void main() {
    gl_Position = MVPMatrix * VertexCoord;
    place = TexCoord * TextureSize / InputSize;
}

#else

uniform sampler2D Texture;
uniform vec2 InputSize, TextureSize, OutputSize;
in vec2 place;
out vec4 colour;

// Returns the game's colour. Blurs the picture slightly from left to right, and keeps it sharp from top to bottom.
vec3 picture() {
    vec2 at = place * InputSize;
    vec2 edge = floor(at + 0.5);
    vec2 near = clamp((at - edge) * vec2(1.5, OutputSize.y / InputSize.y), -0.5, 0.5);
    return texture(Texture, (edge + near) / TextureSize).rgb;
}

void main() {
    vec2 pixel = floor(place * OutputSize);
    vec2 zoom = max(round(OutputSize / InputSize), 2);
    vec3 light = picture();
    light *= light;

    // Darkens the gaps between the lines, but less in bright areas. Dividing by the average makes up for lost light.
    float line = 0.5 - 0.5 * cos(radians(360) * mod(pixel.y, zoom.y) / zoom.y);
    vec3 gap = LINES * (1 - 0.5 * light);
    light *= (1 - gap * (1 - line)) / (1 - gap * 0.5);

    // In each stripe of the mask, darkens two of the three colours. Dividing by the average makes up for lost light.
    float stripe = mod(floor(pixel.x / max(floor(zoom.x / 3), 1)), 3);
    vec3 masked = vec3(notEqual(vec3(stripe), vec3(0, 1, 2)));
    light *= (1 - MASK * masked) / (1 - MASK * 2 / 3);

    colour = vec4(sqrt(light), 1);
}

#endif
