// Writes the title, the score and other text over the 3D picture.
#pragma once

#include "game.h"
#include "name_entry.h"

// The title's timetable, in seconds: when the rules appear, when the records replace them, and when the title
// starts again.
enum { RulesBegin = 8, RecordsBegin = 16, TitleRound = 24 };
void write_title(float time);
void write_play(const Game* game);
void write_end(const Game* game, float time);
void write_name_entry(const NameEntry* entry, int place);
