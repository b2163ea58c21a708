// The 3D scene: the river, the boat and everything around them.
#pragma once

#include "things.h"

typedef struct {
    float time;
    float way, aside, lean, rock;  // the boat's place and tilt
    float heading;                 // how far the boat's bow points to the right, in radians
    float stroke;                  // progress of the oar's stroke, 0 to 1; 0 if the oar is at rest
    float flame;                   // brightness of the boat's lantern, 0 to 1
    float look_up;                 // 0: at the river, 1: at the sky
    int rising;                    // number of lanterns that are rising into the sky
    float risen;                   // seconds since these lanterns began to rise
    const Thing* things;
    int count;
} Scene;
void draw_scene(const Scene* scene);  // begins a new list; the caller ends it with show_list()
