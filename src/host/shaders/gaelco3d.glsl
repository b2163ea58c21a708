// Shared by the two passes that draw a Gaelco 3D picture. The first pass finds the texel that the board would
// show at each pixel. The second pass turns these texels into colours. Between the passes, each pixel is
// stored as two numbers:
//
//     x, bits 0 to 24   the texel's address
//     x, bits 25 to 31  the palette's bank
//     y, bits 0 to 3    how far the pixel lies to the right of the texel, in sixteenths of a texel
//     y, bits 4 to 7    how far the pixel lies below the texel, in sixteenths of a texel
const uint row_texels = 4096u, page_rows = 1024u;
const uint address_mask = 0x1FFFFFFu, page_mask = 0x1C00000u;
const uint is_see_through = 0x100u;  // bit 8 of y: the pixel shows a see-through texel
const uint is_empty = 0x200u;        // bit 9 of y: the pixel is black

BLOCK(0) Gaelco3d {
    float u_left;       // the picture's left edge, in board pixels
    float u_step;       // the width of a picture pixel, in board pixels
    uint u_lines;       // 0: draw the even lines, 1: draw the odd lines, 2: draw all lines
    uint u_unmasked;    // a texel can only be transparent if these bits of its address are 0
    uint u_last_texel;  // the last texel's address; later addresses wrap around to 0
};
