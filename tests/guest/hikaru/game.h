// The rules: catch the lanterns, mind the rocks, reach the next gate before the candle has burnt down.
#pragma once

#include "cabinet.h"
#include "scene.h"

enum { MostThings = 64 };
typedef struct {
    float speed;    // distance per second
    float offset;   // the boat's distance from the river's middle
    float candle;   // seconds until the candle goes out
    float rocking;  // goes from 1 to 0 after a bump
    uint32_t score;
    int chain;           // lanterns caught since the last bump or miss
    int gates;           // gates passed so far
    int caught;          // lanterns caught so far
    float message_time;  // seconds for which the message about a new candle remains visible
    bool paddle_held;    // whether the player held the paddle button at the previous moment
    bool stroke_asked;   // whether the player has pushed the button again during the current stroke
    Thing things[MostThings];
    float planned_to, next_gate;  // distances down the river
    float row_ended;              // distance from the river's middle to the end of the last row of lanterns
    Scene scene;
} Game;

enum { FullCandle = 22 };
int worth_of(const Game* game);  // the current multiplier for a lantern's points

void begin_game(Game* game);
void play_moment(Game* game, const Controls* controls, bool heard);  // plays a 60th of a second
float steer_by_itself(const Game* game);  // the wheel position that steers to the next lantern, -1 to 1
