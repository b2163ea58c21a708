// Music and effects, which the sound board's own processor plays.
#pragma once

#include "board.h"
#include "sound/shared.h"

void start_sound(void);
void play_music(uint32_t music);
void play_effect(uint32_t effect, uint32_t strength);
