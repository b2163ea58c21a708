#version 330
// Colours are squared before they are mixed, and the result's square root is shown. This way, mixed colours are as
// bright as on a real screen.

#pragma parameter CURVE "Curve of the glass" 0.02 0.0 0.1 0.005
#pragma parameter SOFTNESS "Softness of the beam" 0.45 0.25 1.0 0.05
#pragma parameter GLOW "Light in the glass" 0.07 0.0 0.5 0.02
#pragma parameter LINES "Depth of the lines" 0.0 0.0 1.0 0.05
#pragma parameter MASK "Depth of the mask" 0.0 0.0 1.0 0.05
uniform float CURVE;
uniform float SOFTNESS;
uniform float GLOW;
uniform float LINES;
uniform float MASK;

#if defined(VERTEX)

uniform mat4 MVPMatrix;
uniform vec2 InputSize, TextureSize;
in vec4 VertexCoord;
in vec2 TexCoord;
out vec2 place;  // from -1 to 1

void main() {
    gl_Position = MVPMatrix * VertexCoord;
    place = TexCoord * TextureSize / InputSize * 2 - 1;
}

#else

uniform sampler2D Texture, OrigTexture;
uniform vec2 InputSize, TextureSize, OrigInputSize, OrigTextureSize, OutputSize;
in vec2 place;
out vec4 colour;

vec3 beam(vec2 pixel) {
    vec2 middle = floor(pixel) + 0.5;
    vec3 light = vec3(0);
    float all = 0;
    for (int y = -1; y <= 1; ++y) {
        for (int x = -1; x <= 1; ++x) {
            vec2 near = middle + vec2(x, y);
            vec2 away = (near - pixel) / SOFTNESS;
            float weight = exp(-0.5 * dot(away, away));
            vec3 lit = texture(OrigTexture, near / OrigTextureSize).rgb;
            light += weight * lit * lit;
            all += weight;
        }
    }
    return light / all;
}

// Returns factors for red, green and blue, which add the scan lines and the mask to the picture. The factors are 1 on
// average, so that the picture as a whole does not get darker. Each line and each stripe covers a whole number of
// window pixels, as in scanlines.glsl.
vec3 let_through(vec3 light) {
    vec2 pixel = floor((place * 0.5 + 0.5) * OutputSize);
    vec2 zoom = max(round(OutputSize / vec2(640, 480)), 2);
    float line = 0.5 - 0.5 * cos(radians(360) * mod(pixel.y, zoom.y) / zoom.y);
    vec3 gap = LINES * (1 - 0.5 * min(light, 1));  // less dark in bright areas
    float stripe = mod(floor(pixel.x / max(floor(zoom.x / 3), 1)), 3);
    vec3 masked = vec3(notEqual(vec3(stripe), vec3(0, 1, 2)));
    return (1 - gap * (1 - line)) / (1 - gap * 0.5) * (1 - MASK * masked) / (1 - MASK * 2 / 3);
}

void main() {
    vec2 curved = place * (1 + CURVE * place.yx * place.yx);
    vec2 inside = curved * 0.5 + 0.5;
    vec3 glow = texture(Texture, inside * InputSize / TextureSize).rgb;
    vec3 light = mix(beam(inside * OrigInputSize), glow * glow, GLOW);
    light *= let_through(light);

    // Rounds the corners. Sizes are in window pixels.
    vec2 half_size = OutputSize * 0.5;
    float corner = half_size.y * 0.05;
    float outside = length(max(abs(curved) * half_size - half_size + corner, 0)) - corner;
    light *= clamp(-outside, 0, 1);
    light *= 1 - 0.15 * dot(place * place, place * place);  // the rim is darker
    colour = vec4(sqrt(light), 1);
}

#endif
