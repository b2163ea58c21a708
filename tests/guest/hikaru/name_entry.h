// Entering the name of a new record: a push of the wheel moves on by a letter, a button chooses it.
#pragma once

#include "records.h"

typedef struct {
    Record made;
    int letter;  // the one being chosen; NameLength: all are chosen
    int shown;   // for how many pictures
    int pushed;  // the wheel: -1 to the left, 1 to the right, 0 not at all
    int held;    // for how many pictures it has been pushed
    float turn;  // in a push, the farthest turn of the wheel; otherwise the smallest since the last push
} NameEntry;

NameEntry begin_name(uint32_t score);
bool choose_letter(NameEntry* entry, float wheel, bool button);  // once a picture; true if one is chosen
