// Draws the bezel, fitted to the window.
WINDOW_ROWS

TEXTURE(0) sampler2D u_bezel;
BLOCK(0) Place {
    vec2 u_corner;
    vec2 u_size;
};

layout(location = 0) out vec4 o_colour;

void main() { o_colour = texture(u_bezel, (gl_FragCoord.xy - u_corner) / u_size); }
