// The state of the player's controls.
#pragma once

#include <stdbool.h>
#include <stdint.h>

typedef struct {
    uint16_t switches[4];  // a 1 bit is a closed switch
    uint8_t analog[4];
    bool has_kick_chips;  // true if kick chips replace two analog controls
    uint8_t kicks[2][3];  // for each player: kicks to the left, to the right, forward
    bool test, service, start;
} Controls;

extern Controls controls;
void read_controls(void);
