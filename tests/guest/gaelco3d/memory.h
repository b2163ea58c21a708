// The cabinet's EEPROM, which keeps 256 words while the power is off.
#pragma once

#include <stdint.h>

// Where this program's own data begins in the EEPROM. Ivra may change settings in other places, but not here.
enum { StartsPlace = 100, ReportPlace = 110 };

uint16_t read_word(uint16_t place);
void write_word(uint16_t place, uint16_t value);

// Writes the first settings of a new cabinet, unless that was done before.
void prepare_memory(void);
uint16_t seat(void);  // this cabinet's number among linked cabinets, starting at 1; 0 if it isn't linked
