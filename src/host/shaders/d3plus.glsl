// Shared by the shaders of a Rolling Extreme picture. Positions are in the 3D chip's coordinates: x goes to
// the right and y upwards, and the centre of each board pixel has integer coordinates.
BLOCK(0) D3plus {
    vec2 u_step;         // from one pixel of the picture to the next
    float u_half_width;  // half of the picture's width
};
const float picture_low = -191.5, half_height = 192.0;
// This is added to a position before it is rounded to a board pixel. Otherwise, a position exactly between
// two board pixels would be rounded differently by different cards.
const vec2 right_and_down = vec2(1, -1) / 512;
