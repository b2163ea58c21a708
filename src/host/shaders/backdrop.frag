// Draws the middle of a picture, darkened and cropped to the window's shape.
WINDOW_ROWS

TEXTURE(0) sampler2D u_picture;
BLOCK(0) Backdrop {
    vec2 u_window;
    vec2 u_share;  // the part of the picture that is shown, across and down
};

layout(location = 0) out vec4 o_colour;

const float light = 0.55;

void main() {
    vec2 place = (gl_FragCoord.xy / u_window - 0.5) * u_share + 0.5;
    o_colour = vec4(texture(u_picture, vec2(place.x, 1 - place.y)).rgb * light, 1);
}
