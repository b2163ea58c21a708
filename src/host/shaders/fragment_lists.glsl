// Each pixel has a linked list of its translucent fragments. u_heads has the number of each list's first
// node. Node numbers start at 1, and 0 ends a list.
#ifndef NODE_COLOUR
#define NODE_COLOUR vec4
#endif
struct Node {
    NODE_COLOUR colour;
    float depth;  // smaller is nearer
    uint next;
    uint order;  // the triangle's number, in the order in which triangles were sent
    uint mode;   // how the fragment is blended
};

STORAGE(0) buffer Nodes {
    Node u_nodes[];
};
IMAGE(0) uimage2D u_heads;
