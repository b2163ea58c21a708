// Draws the glow, stretched over the window.
WINDOW_ROWS
#include "glow.glsl"

TEXTURE(0) sampler2D u_sides;

layout(location = 0) out vec4 o_colour;

void main() {
    vec2 place = gl_FragCoord.xy / u_window;
    o_colour = vec4(texture(u_sides, vec2(place.x, 1 - place.y)).rgb, 1);
}
