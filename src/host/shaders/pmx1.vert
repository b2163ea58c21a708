#include "pmx1.glsl"

layout(location = 0) in vec3 i_position;  // the chip's column and row, and 1/W
layout(location = 1) in vec2 i_texcoords;
layout(location = 2) in vec4 i_colour;  // blue first
layout(location = 3) in vec4 i_offset;

layout(location = 0) out vec2 v_texcoords;
// Colours must change evenly over the screen, without perspective. So they are multiplied by w here, and
// divided by w in the fragment shader. `noperspective` would do the same, but Mesa loses such values in the
// picture's corners.
layout(location = 1) out vec4 v_colour;
layout(location = 2) out vec4 v_offset;

const vec2 middle = vec2(320, 240);

void main() {
    // `precise` makes all shader programs compute exactly the same depths for a triangle.
    precise float w = 1 / max(i_position.z, 1e-7);
    precise vec2 place = (i_position.xy - middle) * vec2(2, -2) / u_pixels * w;
    POSITION(vec4(place, 0, w));
    v_texcoords = i_texcoords;
    v_colour = i_colour.bgra * w;
    v_offset = i_offset.bgra * w;
}
