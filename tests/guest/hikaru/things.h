// The things on the river: lanterns, rocks and gates.
#pragma once

#include "board.h"

typedef enum { Nothing, FloatingLantern, FloatingGoldLantern, FloatingRock, StandingGate } Kind;
typedef struct {
    Kind kind;
    float way, aside;  // distance down the river, and the x coordinate
    float gone;        // seconds since the boat caught, hit or went through the thing; otherwise 0
} Thing;

bool is_lantern(const Thing* thing);
// The next lantern down the river from `way`; null if there is none.
const Thing* next_lantern(const Thing* things, int count, float way);
