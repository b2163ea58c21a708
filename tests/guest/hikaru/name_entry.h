// Entering the name of a new record: a push of the wheel moves on by a letter, a button chooses it.
#pragma once

#include "records.h"

typedef struct {
    Record made;
    int letter;  // the letter being chosen; NameLength: all are chosen
    int shown;   // pictures since the page appeared
    int pushed;  // the wheel's push: -1 to the left, 1 to the right, 0 none
    int held;    // pictures since the wheel was pushed
    // The wheel's distance from the middle: the largest one during a push, the smallest one between pushes.
    float turn;
} NameEntry;

NameEntry begin_name(uint32_t score);
// Call this for every picture. True if the button has chosen a letter.
bool choose_letter(NameEntry* entry, float wheel, bool button);
