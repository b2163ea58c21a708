// The master's interrupts. The graphics chips interrupt the master after each picture and after each list, by
// way of the MIE. The memory controller interrupts the master after each copy.
#pragma once

#include "board.h"

void start_interrupts(void);

typedef enum { PictureEnds, ListEnds, TransferEnds, Events } Event;
uint32_t count_of(Event event);                 // how often the event has happened since the start
void sleep_until(Event event, uint32_t count);  // until count_of(event) has reached `count`
