// The player's controls, which the MIE fetches from the cabinet's I/O board.
#pragma once

#include "board.h"

typedef struct {
    bool start, paddle;
    bool test, service;
    float wheel;  // -1: left, 1: right
    uint8_t coins;
} Controls;

void start_cabinet(void);
// Returns the controls as they were at the previous call, and asks the MIE to read them again. `lamp` lights
// the start button.
Controls read_controls(bool lamp);
bool mie_has_answered(void);  // true if the MIE has answered since the controls were last read

const char* io_board_name(void);  // empty if no I/O board answers
