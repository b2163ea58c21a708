// The cabinet's EEPROM, which keeps 256 words while the power is off.
#pragma once

#include <stdint.h>

// What the game keeps there. The places of the others are chosen by who reads them.
enum { StartsPlace = 100, ReportPlace = 110 };

uint16_t read_word(uint16_t place);
void write_word(uint16_t place, uint16_t value);

// Writes what a new cabinet starts with, if nobody has.
void prepare_memory(void);
uint16_t seat(void);  // of this cabinet among linked ones, from 1 on; 0: it is alone
