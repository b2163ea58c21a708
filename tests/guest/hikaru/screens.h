// What is written over the river.
#pragma once

#include "game.h"
#include "records.h"

typedef struct {
    Record made;
    int letter;    // that is being chosen; NameLength: all are
    float turned;  // by the wheel, in letters
} NameEntry;

void write_title(float time);
void write_play(const Game* game);
void write_end(const Game* game, float time);
void write_name_entry(const NameEntry* entry, int place);
