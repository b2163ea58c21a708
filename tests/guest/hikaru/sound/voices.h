// How the instruments are played on the chip's channels.
#pragma once

#include <stdint.h>

typedef enum {
    StringOnLeft,
    StringOnRight,
    FluteVoice,
    BassVoice,
    SoftDrum,
    LoudDrum,
    SmallBell,
    DeepBell,
    Voices
} Voice;
void strike(int channel, Voice voice, int note);
void release(int channel);

// Noise: the river, a splash or a paddle.
typedef enum { River, Splash, Paddle, Rushes } Rush;
void start_rush(int channel, Rush rush);
