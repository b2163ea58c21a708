// What is written over the river.
#pragma once

#include "game.h"
#include "name_entry.h"

// A round of the title, in seconds: first the title alone, then with the rules, then with the records.
enum { RulesBegin = 8, RecordsBegin = 16, TitleRound = 24 };
void write_title(float time);
void write_play(const Game* game);
void write_end(const Game* game, float time);
void write_name_entry(const NameEntry* entry, int place);
