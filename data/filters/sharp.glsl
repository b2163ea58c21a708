#version 330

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
uniform vec2 InputSize, TextureSize, OutputSize;
in vec2 place;
out vec4 colour;

// Draws the game's pixels with sharp edges. Colours mix only in window pixels that lie on such an edge.
void main() {
    vec2 at = place * TextureSize;
    vec2 edge = floor(at + 0.5);
    vec2 near = clamp((at - edge) * OutputSize / InputSize, -0.5, 0.5);
    colour = texture(Texture, (edge + near) / TextureSize);
}

#endif
