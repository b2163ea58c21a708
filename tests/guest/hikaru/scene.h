// The picture of a moment of the game.
#pragma once

#include "gpu.h"

typedef enum { Nothing, FloatingLantern, FloatingGoldLantern, FloatingRock, StandingGate } Kind;
typedef struct {
    Kind kind;
    float way, aside;  // down the river, and to the right of the world's middle
    float gone;        // for how long it has been caught, in seconds
} Thing;

bool is_lantern(const Thing* thing);
const Thing* next_lantern(const Thing* things, int count, float way);  // down the river from there; 0: none

typedef struct {
    float time;
    float way, aside, lean, rock;  // of the boat
    float stroke;                  // of its oar, 0 to 1; 0: at rest
    float flame;                   // of its lantern, 0 to 1
    float look_up;                 // 0: at the river, 1: at the sky
    int rising;                    // lanterns that go up into the sky
    float risen;                   // for how long, in seconds
    const Thing* things;
    int count;
} Scene;
void draw_scene(const Scene* scene);  // begins the list of a picture
