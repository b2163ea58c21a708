// Blends each pixel's translucent fragments, the farthest first, and empties the pixel's list. Fragments of
// the same depth are blended in the order in which they were sent.
//
// The shader that includes this file must define blend(below, colour, mode), which blends a fragment's colour
// over `below`. The channels of `below` and of the result go from 0 to 255.
TEXTURE(5) sampler2D u_below;

layout(location = 0) out vec4 o_colour;

// The number of fragments that are sorted at a time. Shaders have little memory, so longer lists are read
// several times.
const int kept_at_once = 8;

struct Place {
    float depth;
    uint order;
};

bool comes_before(Place a, Place b) {
    return a.depth > b.depth || (a.depth == b.depth && a.order < b.order);
}

void main() {
    ivec2 pixel = ivec2(gl_FragCoord.xy);
    uint head = imageLoad(u_heads, pixel).r;
    if (head == 0u) discard;
    imageStore(u_heads, pixel, uvec4(0));

    vec4 colour = floor(texelFetch(u_below, pixel, 0) * 255 + 0.5);
    Place last = Place(2.0, 0u);  // nothing is this far away
    bool more = true;
    while (more) {
        Place places[kept_at_once];
        uint nodes[kept_at_once];
        int kept = 0;
        more = false;
        for (uint at = head; at != 0u; at = u_nodes[at - 1u].next) {
            Place place = Place(u_nodes[at - 1u].depth, u_nodes[at - 1u].order);
            if (!comes_before(last, place)) continue;
            if (kept == kept_at_once) {
                more = true;
                if (!comes_before(place, places[kept - 1])) continue;
                --kept;
            }
            int to = kept++;
            for (; to > 0 && comes_before(place, places[to - 1]); --to) {
                places[to] = places[to - 1];
                nodes[to] = nodes[to - 1];
            }
            places[to] = place;
            nodes[to] = at - 1u;
        }
        for (int i = 0; i < kept; ++i) colour = blend(colour, u_nodes[nodes[i]].colour, u_nodes[nodes[i]].mode);
        if (more) last = places[kept_at_once - 1];
    }
    o_colour = colour / 255;
}
