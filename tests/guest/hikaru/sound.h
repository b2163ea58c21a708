// Music and effects, which a sound board's own processor plays.
#pragma once

#include "board.h"
#include "sound/shared.h"

void start_sound(void);
void play_music(uint32_t music);
void play_effect(uint32_t effect, uint32_t strength);

// --- These take one of the two sound boards, by its bank
void start_sound_program(uint8_t bank);
void stop_sound_program(uint8_t bank);
bool sound_program_runs(uint8_t bank);
// Seconds since 1964 began, in local time, from the main sound board's clock, which has a battery.
uint32_t clock_seconds(void);
