// Tests every chip of the board with something that only that chip can do.
#pragma once

#include "board.h"

typedef struct {
    const char* name;
    bool (*works)(void);
} ChipTest;
extern const ChipTest chip_tests[];
extern const int chip_test_count;
