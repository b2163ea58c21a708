// The master's interrupts. The graphics chips send one, by way of the MIE, at the end of every picture and of
// every list. The memory controller sends one when it has copied something.
#pragma once

#include "board.h"

void start_interrupts(void);

typedef enum { PictureEnds, ListEnds, TransferEnds, Events } Event;
uint32_t count_of(Event event);                 // how often the event has happened since the start
void sleep_until(Event event, uint32_t count);  // until count_of(event) has reached `count`
