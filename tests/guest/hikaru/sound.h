// Music and effects, which a sound board's own processor plays.
#pragma once

#include "board.h"
#include "sound/shared.h"

void start_sound(void);
void play_music(uint32_t music);
void play_effect(uint32_t effect, uint32_t strength);

// --- Functions for both sound boards. `bank` selects the board.
void start_sound_program(uint8_t bank);
void stop_sound_program(uint8_t bank);
bool sound_program_runs(uint8_t bank);
// Reads the battery-backed clock on the main sound board. It counts the seconds since the beginning of 1964,
// in local time.
uint32_t clock_seconds(void);
