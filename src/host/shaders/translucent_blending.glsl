// Blends a translucent fragment over a colour whose channels go from 0 to 255, as in the board's colour
// buffer. The result is rounded, so every card gives the same picture.
const uint multiplies = 1u, adds = 2u;

vec4 blend(vec4 below, vec4 fragment, uint mode) {
    precise vec4 blended;
    precise float through = below.a * (1 - fragment.a);
    if (mode == multiplies)
        blended = vec4(fragment.rgb * below.rgb, 0);
    else if (mode == adds)
        blended = vec4(fragment.rgb * 255 + below.rgb, through);
    else
        blended = vec4(fragment.rgb * 255 + below.rgb * (1 - fragment.a), through);
    return floor(clamp(blended, 0, 255) + 0.5);
}

vec4 whole_colour(vec4 colour) {
    return floor(colour * 255 + 0.5);
}
