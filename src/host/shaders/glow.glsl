// Shared by the passes of the side glow.
BLOCK(0) Glow {
    vec4 u_picture;  // where the game's picture lies in the glow: its bottom left corner, then its size
    vec2 u_band;     // x: the glow's width beside the picture; y: its height above and below
    vec2 u_window;   // the window's size
};
