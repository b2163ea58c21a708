// The picture of a moment of the game.
#pragma once

#include "things.h"

typedef struct {
    float time;
    float way, aside, lean, rock;  // of the boat
    float heading;                 // of its bow to the right, in radians
    float stroke;                  // of its oar, 0 to 1; 0: at rest
    float flame;                   // of its lantern, 0 to 1
    float look_up;                 // 0: at the river, 1: at the sky
    int rising;                    // lanterns that go up into the sky
    float risen;                   // for how long, in seconds
    const Thing* things;
    int count;
} Scene;
void draw_scene(const Scene* scene);  // begins the list of a picture
