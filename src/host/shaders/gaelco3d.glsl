// Shared by the passes of a Gaelco 3D picture. The first pass's pixels are not colours, but say which texel
// the board would show. x holds the texel's address and, from bit 25, the palette's bank. y holds how far the
// pixel lies to the right of the texel (bits 0 to 3) and below it (bits 4 to 7), in sixteenths of a texel.
const uint row_texels = 4096u, page_rows = 1024u;
const uint address_mask = 0x1FFFFFFu, page_mask = 0x1C00000u;
const uint is_seen = 0x100u;   // bit 8 of y: a see-through texel covers the pixel
const uint is_empty = 0x200u;  // bit 9 of y: the pixel is black

BLOCK(0) Gaelco3d {
    float u_left;       // the picture's left edge, in pixels of the board
    float u_step;       // the size of one of the picture's pixels, in pixels of the board
    uint u_lines;       // the lines to draw: 0 the even ones, 1 the odd ones, 2 all
    uint u_unmasked;    // texels whose address has one of these bits are never transparent
    uint u_last_texel;  // the last texel's address; addresses after it begin again at 0
};
