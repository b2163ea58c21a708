// What the stages of a Rolling Extreme picture share. Places are in the 3D chip's coordinates: x goes to the
// right and y upwards, and pixels of the board have their middle at whole numbers.
BLOCK(0) D3plus {
    vec2 u_step;         // from pixel to pixel of the picture
    float u_half_width;  // of the picture
};
const float picture_low = -191.5, half_height = 192.0;
// A pixel whose middle lies right between two pixels of the board belongs to the right and lower one, however
// the card rounds.
const vec2 right_and_down = vec2(1, -1) / 512;
