// The master's interrupts: from the graphics chips, by way of the MIE, at the end of every picture and of
// every list, and from the memory controller when it has copied something.
#pragma once

#include "board.h"

void start_interrupts(void);

typedef enum { PictureEnds, ListEnds, TransferEnds, Events } Event;
uint32_t count_of(Event event);                 // how often the event has come since the start
void sleep_until(Event event, uint32_t count);  // until the event has come that often
