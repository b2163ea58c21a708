// The translucent fragments: a list of nodes for each pixel. Node numbers count from 1; 0 ends a list.
#ifndef NODE_COLOUR
#define NODE_COLOUR vec4
#endif
struct Node {
    NODE_COLOUR colour;
    float depth;  // smaller is nearer
    uint next;
    uint order;  // its triangle's number, in the order in which triangles were sent
    uint mode;   // how it is blended
};

STORAGE(0) buffer Nodes {
    Node u_nodes[];
};
IMAGE(0) uimage2D u_heads;
