// Asks every chip of the board for something that only it can answer.
#pragma once

#include "board.h"

typedef struct {
    const char* name;
    bool (*works)(void);
} ChipTest;
extern const ChipTest chip_tests[];
extern const int chip_test_count;
