// The sound chip as its ARM7 sees it.
#pragma once

#include <stdint.h>

#define AICA(offset) (*(volatile uint32_t*)(0x800000u + (offset)))

// --- The chip's 64 channels. Their registers are 0x80 bytes apart.
#define CHANNEL(number, offset) AICA((uint32_t)(number)*0x80 + (offset))
enum {
    Control = 0x00,  // setting KeyChange in one channel applies the KeyDown bits of all channels
    StartLow = 0x04,
    LoopStart = 0x08,
    LoopEnd = 0x0C,
    Envelope1 = 0x10,  // second decay << 11 | first decay << 6 | attack; 31 is the fastest
    Envelope2 = 0x14,  // 15 << 10 | level between the decays << 5 | release
    Pitch = 0x18,
    Wobble = 0x1C,
    EffectSend = 0x20,
    DirectSend = 0x24,  // level << 8 | position: 0 is the middle, 15 is far right, 31 is far left
    Volume = 0x28,      // 0 is the loudest; adding 16 halves the volume. PlainVolume bypasses the filter.
    FilterLevels = 0x2C,
    FilterRates = 0x40
};
enum { Channels = 64 };
enum { KeyChange = 1 << 15, KeyDown = 1 << 14, Noise = 1 << 10, Loops = 1 << 9, PlainVolume = 1 << 5 };

// --- The whole chip
enum {
    EffectOutput = 0x2000,  // 16 registers, each like DirectSend
    MasterVolume = 0x2800,
    EffectMemory = 0x2804,  // size << 13 | place in units of 2 KB
    ShownChannel = 0x280C,  // number << 8: the channel that the next two registers describe
    ShownVoice = 0x2810,    // bits 0 to 12: how far the envelope has lowered the volume; 64 halves it
    ShownPlace = 0x2814,    // the number of the sample that the voice has reached
    Coefficients = 0x3000,  // a factor for each step; 0x7FF8 is 1
    Delays = 0x3200,        // in samples
    EffectSteps = 0x3400,   // 4 words each
    TimerA = 0x2890,        // counts samples from 0 to 255; wrapping around to 0 raises an interrupt
    InterruptsOn = 0x289C,
    InterruptsDone = 0x28A4,
    TimerAInterrupt = 1 << 6
};
