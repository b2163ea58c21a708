// Does the depth test for the fragments of each pixel, in the order in which the board sent them. Fragments
// that fail the test will not be blended. Also writes the pixel's final depth. This pass is needed only if
// sorted triangles write depths.
#include "pmx1_sorted.glsl"

TEXTURE(2) sampler2D u_depth_below;

// Finds the next fragment in the order of sending, beginning with number `order`. Returns its node, or 0 if
// there are no more fragments.
uint next_sent(uint head, uint order) {
    uint next = 0u;
    for (uint at = head; at != 0u; at = u_nodes[at - 1u].next)
        if (u_nodes[at - 1u].order >= order && (next == 0u || u_nodes[at - 1u].order < u_nodes[next - 1u].order))
            next = at;
    return next;
}

void main() {
    ivec2 pixel = ivec2(gl_FragCoord.xy);
    uint head = imageLoad(u_heads, pixel).r;
    float depth = texelFetch(u_depth_below, pixel, 0).r;
    for (uint at = next_sent(head, 0u); at != 0u; at = next_sent(head, u_nodes[at - 1u].order + 1u)) {
        uint mode = u_nodes[at - 1u].mode;
        float its_depth = -u_nodes[at - 1u].depth;
        if (!passes(mode, its_depth, depth))
            u_nodes[at - 1u].mode = leaves_all_below;
        else if ((mode & writes_depth) != 0u)
            depth = its_depth;
    }
    gl_FragDepth = depth;
}
