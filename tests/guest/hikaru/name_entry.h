// Lets the player enter a name after a new record. The wheel changes the letter, and a button confirms it.
#pragma once

#include "records.h"

typedef struct {
    Record made;
    int letter;  // the letter being chosen; NameLength: all are chosen
    int shown;   // pictures since the page appeared
    int pushed;  // the wheel's push: -1 to the left, 1 to the right, 0 none
    int held;    // pictures since the wheel was pushed
    // During a push, this is the wheel's largest distance from the middle so far. Between pushes, it is the
    // smallest distance.
    float turn;
} NameEntry;

NameEntry begin_name(uint32_t score);
// Call this for every picture. True if the button has chosen a letter.
bool choose_letter(NameEntry* entry, float wheel, bool button);
