// Lets the player enter a name after a new record. The wheel changes the letter, and a button confirms it.
#pragma once

#include "records.h"

typedef struct {
    Record made;
    int letter;  // index of the letter being chosen; NameLength if the name is complete
    int shown;   // for how many pictures the page has been visible
    int pushed;  // -1 while the wheel is pushed to the left, 1 while it is pushed to the right, otherwise 0
    int held;    // for how many pictures the wheel has been pushed
    // During a push: the wheel's largest distance from the middle. Between two pushes: its smallest distance
    // from the middle.
    float turn;
} NameEntry;

NameEntry begin_name(uint32_t score);
// Call this for every picture. True if the button has chosen a letter.
bool choose_letter(NameEntry* entry, float wheel, bool button);
