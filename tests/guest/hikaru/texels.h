// The patterns of the textures. Each function returns the texel at a point, with x and y from 0 to 1.
#pragma once

typedef struct {
    int light, opacity;  // 0 to 255
} Texel;

Texel grain_texel(float x, float y);  // wood, stone and earth
Texel ripples_texel(float x, float y);
Texel tree_texel(float x, float y);
Texel paper_texel(float x, float y);
Texel moon_texel(float x, float y);
Texel glow_texel(float x, float y);
