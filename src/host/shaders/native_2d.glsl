// Draws flat pieces, such as text, at the board's own resolution. A whole board pixel is drawn if its centre
// lies in the triangle. Such a pixel can reach beyond the triangle, so native_2d_box.glsl first replaces the
// triangle with a larger box.
layout(location = 7) flat in vec2 v_corner0;
layout(location = 8) flat in vec2 v_corner1;
layout(location = 9) flat in vec2 v_corner2;

// Positive if `point` lies on the inner side of the edge from `a` to `b`, and 0 if it lies on the edge.
float side(vec2 a, vec2 b, vec2 point, float turn) {
    return ((b.x - a.x) * (point.y - a.y) - (b.y - a.y) * (point.x - a.x)) * turn;
}

bool holds(vec2 a, vec2 b, vec2 point, float turn) {
    float e = side(a, b, point, turn);
    vec2 d = (b - a) * turn;
    // An edge that two triangles share belongs to only one of them.
    return e > 0 || (e == 0 && (d.y < 0 || (d.y == 0 && d.x > 0)));
}

bool triangle_holds(vec2 point) {
    float turn = sign(side(v_corner0, v_corner1, v_corner2, 1));
    return turn != 0 && holds(v_corner0, v_corner1, point, turn) && holds(v_corner1, v_corner2, point, turn) &&
           holds(v_corner2, v_corner0, point, turn);
}

// A fragment outside the triangle takes its colour and texture from the centre of its board pixel. Returns
// the offset from the fragment to this centre, or 0 if the fragment lies in the triangle.
vec2 way_inside(float scale, out bool drawn) {
    vec2 at = gl_FragCoord.xy / scale;
    vec2 centre = floor(at) + 0.5;
    drawn = triangle_holds(centre);
    return triangle_holds(at) ? vec2(0) : (centre - at) * scale;
}
#define MOVED(value, by) (value + dFdx(value) * by.x + dFdy(value) * by.y)
