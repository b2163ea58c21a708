// Mixes a display list's picture with a kept picture. Uses integers, like the board.
TEXTURE(0) sampler2D u_drawn;
TEXTURE(1) sampler2D u_kept;
BLOCK(0) Merge { int u_rate; };  // 0 to 255: the kept picture's share

layout(location = 0) out vec4 o_colour;

ivec4 whole(vec4 colour) { return ivec4(colour * 255 + 0.5); }

void main() {
    ivec2 pixel = ivec2(gl_FragCoord.xy);
    int share = u_rate + (u_rate >> 7);  // the kept picture's share, from 0 to 256
    ivec4 drawn = whole(texelFetch(u_drawn, pixel, 0)), kept = whole(texelFetch(u_kept, pixel, 0));
    o_colour = vec4(((kept * share) >> 8) + ((drawn * (256 - share)) >> 8)) / 255;
}
