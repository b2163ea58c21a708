#version 330
// Draws a small, blurred copy of the game's picture. tube.glsl adds it as light that spreads in the glass.

#if defined(VERTEX)

uniform mat4 MVPMatrix;
in vec4 VertexCoord;
in vec2 TexCoord;
out vec2 place;

void main() {
    gl_Position = MVPMatrix * VertexCoord;
    place = TexCoord;
}

#else

uniform sampler2D Texture;
uniform vec2 TextureSize;
in vec2 place;
out vec4 colour;

void main() {
    vec3 light = vec3(0);
    float all = 0;
    for (int y = -3; y <= 3; ++y) {
        for (int x = -3; x <= 3; ++x) {
            float weight = exp(-0.2 * float(x * x + y * y));
            vec3 near = texture(Texture, place + vec2(x, y) * 4 / TextureSize).rgb;
            light += weight * near * near;
            all += weight;
        }
    }
    colour = vec4(sqrt(light / all), 1);
}

#endif
