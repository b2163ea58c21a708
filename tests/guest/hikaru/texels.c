#include "texels.h"

#include <stdbool.h>

#include "numbers.h"

// --- Noise that repeats after `across` steps horizontally and after `down` steps vertically

typedef struct {
    int across, down;
} Period;

static float lattice(int x, int y, Period period) {
    uint32_t hash = (uint32_t)(x % period.across) * 374761393u + (uint32_t)(y % period.down) * 668265263u +
                    (uint32_t)period.down * 97;
    hash = (hash ^ hash >> 13) * 1274126177u;
    return (float)(hash >> 16) / 65536;
}

static float noise_over(float x, float y, Period period) {
    const int left = (int)x, top = (int)y;
    float right = x - (float)left, down = y - (float)top;
    right *= right * (3 - 2 * right);
    down *= down * (3 - 2 * down);
    const float above = mix(lattice(left, top, period), lattice(left + 1, top, period), right);
    const float below = mix(lattice(left, top + 1, period), lattice(left + 1, top + 1, period), right);
    return mix(above, below, down);
}

static float noise(float x, float y, int period) {
    return noise_over(x, y, (Period){period, period});
}

// --- The texels. x and y go from 0 to 1.

Texel grain_texel(float x, float y) {
    const float light =
        noise(x * 8, y * 8, 8) * 0.45f + noise(x * 21, y * 21, 21) * 0.3f + noise(x * 55, y * 55, 55) * 0.25f;
    return (Texel){(int)(110 + 145 * light), 255};
}

// The crests of small waves. Each crest is wide from left to right, but narrow from top to bottom.
Texel ripples_texel(float x, float y) {
    const float wave = noise_over(x * 7, y * 20, (Period){7, 20}) * 0.6f +
                       noise_over(x * 11, y * 40, (Period){11, 40}) * 0.4f;
    const float crest = (wave - 0.62f) * 5;
    return (Texel){255, (int)(255 * clamp(crest, 0, 1))};
}

// A pine: layers of boughs that hang over each other.
Texel tree_texel(float x, float y) {
    const float aside = absolute(x - 0.5f) * 2;
    const float layer = y * 5 - (float)(int)(y * 5);
    const float reach = y < 0.94f ? (0.12f + 0.8f * y) * (0.45f + 0.55f * layer) : 0.07f;
    const bool there = aside < reach + 0.12f * (noise(x * 16, y * 24, 64) - 0.5f) && y > 0.02f;
    return (Texel){(int)(90 + 120 * layer + 45 * noise(x * 24, y * 30, 64)), there ? 255 : 0};
}

// The paper of a lantern, lit by the flame inside. The twigs that hold the paper appear as dark lines.
Texel paper_texel(float x, float y) {
    const float twig = absolute(y * 6 - (float)(int)(y * 6) - 0.5f);
    const float flame = 1 - absolute(y - 0.6f);
    return (Texel){(int)((twig > 0.43f ? 150 : 255) * (0.55f + 0.45f * flame) - 16 * noise(x * 9, y * 9, 9)),
                   255};
}

Texel moon_texel(float x, float y) {
    const float away = square_root((x - 0.5f) * (x - 0.5f) + (y - 0.5f) * (y - 0.5f)) * 2;
    const float seas = noise(x * 4 + 3, y * 4 + 1, 16);
    return (Texel){(int)(255 - 70 * clamp(seas * 3 - 1.4f, 0, 1)),
                   (int)(255 * clamp((0.94f - away) * 20, 0, 1))};
}

Texel glow_texel(float x, float y) {
    const float away = ((x - 0.5f) * (x - 0.5f) + (y - 0.5f) * (y - 0.5f)) * 4;
    const float light = clamp(1 - away, 0, 1);
    return (Texel){255, (int)(255 * light * light * light)};
}
