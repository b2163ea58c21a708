// The best scores, which the backup RAM keeps while the power is off.
#pragma once

#include "board.h"

enum { Records = 5, NameLength = 3 };
typedef struct {
    uint32_t score;
    char name[NameLength + 1];
} Record;

// Reads the records from the backup RAM. If there is no valid copy, uses the records of a new cabinet.
void load_records(void);
const Record* record(int place);
int place_for(uint32_t score);  // returns `Records` if the score is not one of the best
void keep_record(int place, const Record* made);
bool backup_ram_keeps(void);  // true if the backup RAM works; for the test page
