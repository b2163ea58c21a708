// The picture of a moment of the game.
#pragma once

#include "things.h"

typedef struct {
    float time;
    float way, aside, lean, rock;  // the boat's place and tilt
    float heading;                 // how far the boat's bow points to the right, in radians
    float stroke;                  // the oar's stroke, 0 to 1; 0: at rest
    float flame;                   // brightness of the boat's lantern, 0 to 1
    float look_up;                 // 0: at the river, 1: at the sky
    int rising;                    // lanterns that go up into the sky
    float risen;                   // how long they have been rising, in seconds
    const Thing* things;
    int count;
} Scene;
void draw_scene(const Scene* scene);  // begins the list of a picture
