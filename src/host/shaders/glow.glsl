// What the passes of the side glow share.
BLOCK(0) Glow {
    vec4 u_picture;  // where the picture lies in the glow, from the bottom left: corner, size
    vec2 u_band;     // how wide the glow's sides are, across and down
    vec2 u_window;   // the window's size
};
