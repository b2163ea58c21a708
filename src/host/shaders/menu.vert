layout(location = 0) in vec2 i_place;  // pixels from the window's top left
layout(location = 1) in vec2 i_texel;
layout(location = 2) in vec4 i_colour;

layout(location = 0) out vec2 v_texel;
layout(location = 1) out vec4 v_colour;

BLOCK(0) Window { vec2 u_window; };

void main() {
    v_texel = i_texel;
    v_colour = i_colour;
    vec2 place = i_place / u_window * 2 - 1;
    POSITION(vec4(place.x, -place.y, 0, 1));
}
