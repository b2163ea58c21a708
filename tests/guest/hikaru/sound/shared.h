// The words that the SH-4 and the sound program share. They begin at SharedPlace in the wave RAM.
#pragma once

enum {
    SharedPlace = 0xF000,

    Ticks = 0,     // counts 172 times a second while the program runs
    Ready,         // 1 when all instruments are made
    Music,         // set by the SH-4 to one of the values below
    EffectsAsked,  // number of effects asked for so far
    Effects,       // the last effects, in a ring buffer
    EffectPlaces = 16
};

enum { Silence, CalmMusic, LivelyMusic };

// The lower half of a word in the ring buffer is one of these numbers. The upper half is the effect's
// strength, which only CatchEffect uses.
enum {
    CatchEffect = 1,  // its note gets higher with each lantern caught in a row
    BumpEffect,
    GateEffect,
    PaddleEffect,
    HurryEffect,  // the candle has almost burnt down
    EndEffect,
    ChooseEffect
};
