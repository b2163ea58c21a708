// What floats and stands on the river.
#pragma once

#include "board.h"

typedef enum { Nothing, FloatingLantern, FloatingGoldLantern, FloatingRock, StandingGate } Kind;
typedef struct {
    Kind kind;
    float way, aside;  // down the river, and to the right of the world's middle
    float gone;        // for how long it has been caught, in seconds
} Thing;

bool is_lantern(const Thing* thing);
const Thing* next_lantern(const Thing* things, int count, float way);  // down the river from there; 0: none
