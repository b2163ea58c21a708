// Makes the board's finished picture from the display list's picture (u_list) and the two layers. In u_list,
// alpha is 1 where nothing was drawn, and 0 where the background is completely covered.
TEXTURE(0) sampler2D u_list;
TEXTURE(1) sampler2D u_layer1;
TEXTURE(2) sampler2D u_layer2;
BLOCK(0) Composition {
    vec4 u_clear;
    uint u_front, u_back;  // 0: the list's picture, 1 and 2: a layer
    float u_factor;
    float u_mult_f, u_mult_b, u_mult_1, u_mult_2;
    uint u_keyed_1, u_keyed_2, u_keyed_3d;
    uint u_above_1, u_above_2;
    uint u_scale, u_widen;
};

layout(location = 0) out vec4 o_colour;

// The size of a layer. Layers are not upscaled, and their first row is at the top.
const ivec2 board = ivec2(640, 480);

vec4 layer_at(sampler2D layer) {
    ivec2 texel = ivec2(gl_FragCoord.xy) / int(u_scale) - ivec2(u_widen, 0);
    if (texel.x < 0 || texel.x >= board.x) return vec4(0);
    return texelFetch(layer, ivec2(texel.x, board.y - 1 - texel.y), 0);
}

// Returns the colour of the front or the back picture. Alpha says how much of the background shows through.
// Layers hide the background completely, so their alpha is 0.
vec4 input_of(uint source, float strength, vec4 list, vec4 layer1, vec4 layer2) {
    vec3 layer = mix(layer2.rgb, layer1.rgb, bvec3(source == 1u));
    return mix(vec4(layer * strength, 0), list, bvec4(source == 0u));
}

vec3 cover(vec3 below, vec4 layer, float strength, uint keyed, bool is_there) {
    bool covers = is_there && strength > 0 && (keyed == 0u || layer.a >= 0.1);
    return mix(below, layer.rgb * strength, bvec3(covers));
}

void main() {
    vec4 list = texelFetch(u_list, ivec2(gl_FragCoord.xy), 0);
    vec4 layer1 = layer_at(u_layer1), layer2 = layer_at(u_layer2);

    vec4 colour = mix(input_of(u_front, u_mult_f, list, layer1, layer2),
                      input_of(u_back, u_mult_b, list, layer1, layer2), u_factor);
    colour.rgb += colour.a * u_clear.rgb;
    colour.a *= 1 - u_clear.a;

    bool shows_below = u_keyed_3d != 0u && colour.a >= 0.999;
    colour.rgb = cover(colour.rgb, layer2, u_mult_2, u_keyed_2, shows_below && u_above_2 == 0u);
    colour.rgb = cover(colour.rgb, layer1, u_mult_1, u_keyed_1, shows_below && u_above_1 == 0u);
    colour.rgb = cover(colour.rgb, layer2, u_mult_2, u_keyed_2, u_above_2 != 0u);
    colour.rgb = cover(colour.rgb, layer1, u_mult_1, u_keyed_1, u_above_1 != 0u);
    o_colour = colour;
}
