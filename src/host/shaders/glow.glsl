// Shared by the passes of the side glow.
BLOCK(0) Glow {
    vec4 u_picture;  // the picture's corner and size in the glow, from the bottom left
    vec2 u_band;     // how far the glow reaches beside the picture, and above and below it
    vec2 u_window;   // the window's size
};
