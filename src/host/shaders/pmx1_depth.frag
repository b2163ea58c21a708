// Does the depth test for each pixel's fragments, in the order in which the board sent them, and writes the
// pixel's final depth. This pass is needed only if sorted triangles write depths.
#include "pmx1_sorted.glsl"

TEXTURE(2) sampler2D u_depth_below;

// Returns the node with the lowest order that is at least `order`, or 0 if there is none.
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
