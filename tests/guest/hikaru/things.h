// What floats and stands on the river.
#pragma once

#include "board.h"

typedef enum { Nothing, FloatingLantern, FloatingGoldLantern, FloatingRock, StandingGate } Kind;
typedef struct {
    Kind kind;
    float way, aside;  // distance down the river, and distance to the right of the world's middle
    float gone;        // seconds since the boat met the thing; 0: it has not
} Thing;

bool is_lantern(const Thing* thing);
// The next lantern down the river from `way`; null if there is none.
const Thing* next_lantern(const Thing* things, int count, float way);
