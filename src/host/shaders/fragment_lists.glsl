// Translucent fragments, a list for each pixel. Numbers of nodes count from 1; 0 ends a list.
struct Node {
    vec4 colour;
    float depth;
    uint next;
    uint order;  // in which it was sent
    uint mode;   // 1: multiplies, 2: adds, others cover
};

STORAGE(0) buffer Nodes {
    Node u_nodes[];
};
IMAGE(0) uimage2D u_heads;
