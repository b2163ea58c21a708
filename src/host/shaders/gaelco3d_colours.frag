// Turns the texels that gaelco3d_texels.frag has found into the colours that the board would show.
#include "gaelco3d.glsl"

TEXTURE(0) usampler2D u_shown;
TEXTURE(1) usampler2D u_see_through;
TEXTURE(2) usampler2D u_texels;
TEXTURE(3) usampler2D u_palette;  // a row for each bank

layout(location = 0) out vec4 o_colour;

uvec3 colour_of_texel(uint address, uint bank) {
    uint texel = address & u_last_texel;
    uint number = texelFetch(u_texels, ivec2(texel % row_texels, texel / row_texels), 0).r;
    uint colour = texelFetch(u_palette, ivec2(number, bank), 0).r;
    return uvec3(colour >> 10, colour >> 5, colour) & 31u;
}

// Mixes the texel with its neighbours to the right and below, weighted by how near the pixel is to each.
uvec3 colour(uvec2 pixel) {
    uint address = pixel.x & address_mask, bank = pixel.x >> 25;
    uint column = address % row_texels, row = address / row_texels % page_rows;
    uint next_column = (column + 1u) % row_texels, next_row = (row + 1u) % page_rows * row_texels;
    uint page = address & page_mask;
    row *= row_texels;
    uint right = pixel.y & 15u, below = pixel.y >> 4 & 15u;
    uvec3 sum = colour_of_texel(page | row | column, bank) * (16u - right) * (16u - below) +
                colour_of_texel(page | row | next_column, bank) * right * (16u - below) +
                colour_of_texel(page | next_row | column, bank) * (16u - right) * below +
                colour_of_texel(page | next_row | next_column, bank) * right * below;
    return sum >> 5;
}

void main() {
    ivec2 place = ivec2(gl_FragCoord.xy);
    uvec2 shown = texelFetch(u_shown, place, 0).xy;
    uvec2 see_through = texelFetch(u_see_through, place, 0).xy;
    uvec3 mixed = colour(shown);
    if ((see_through.y & is_see_through) != 0u) mixed = (mixed + colour(see_through)) / 2u;
    if ((shown.y & is_empty) != 0u) mixed = uvec3(0);
    o_colour = vec4(vec3(mixed) / 255, 1);
}
