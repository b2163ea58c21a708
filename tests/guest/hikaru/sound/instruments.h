// The sounds that the music is made of. All are computed when the program starts.
#pragma once

#include <stdint.h>

typedef enum { Koto, Flute, Bass, Bell, Drum, Instruments } Instrument;
typedef struct {
    uint32_t place, length;  // the address in wave RAM, and the number of 16-bit samples
} Samples;
extern Samples samples[Instruments];
void make_instruments(void);

// Returns the value of the pitch register for a note. `note` is the number of semitones above C in octave 0.
uint32_t pitch_of(int note);
