// The sound program: plays the tune and the effects that the SH-4 asks for.
#include "aica.h"
#include "echo.h"
#include "instruments.h"
#include "shared.h"
#include "tune.h"
#include "voices.h"

#define SHARED ((volatile uint32_t*)SharedPlace)

// `StepTicks` is the length of a quaver. `StrokeTicks` is the time between two bells when the boat passes a
// gate.
enum { StepTicks = 31, StrokeTicks = 12 };

// Each part has channels of its own, and its notes take turns there. A note is released when the part has
// begun `ringing` more notes. That leaves it enough time to fade before its channel is needed again.
typedef struct {
    uint8_t first, count, ringing;
    uint8_t turn;  // 0 to count - 1: the channel for the next note
} Part;
static Part strings = {.first = 0, .count = 20, .ringing = 10};
static Part flute = {.first = 20, .count = 4, .ringing = 1};
static Part bass = {.first = 24, .count = 4, .ringing = 1};
static Part drums = {.first = 28, .count = 8, .ringing = 4};
static Part effects = {.first = 36, .count = 24, .ringing = 12};
enum { RiverChannel = 60 };

static int next_channel(Part* part) {
    const int turn = part->turn, released = turn - part->ringing;
    release(part->first + (released < 0 ? released + part->count : released));
    part->turn = (uint8_t)(turn + 1 < part->count ? turn + 1 : 0);
    return part->first + turn;
}

// --- Reading the tune

static int read_note(const char* text) {
    static const int8_t semitones[] = {9, 11, 0, 2, 4, 5, 7};  // for the notes A to G
    return semitones[text[0] - 'A'] + (text[1] - '0') * 12;
}

// Returns the note at index `number` of the text, or 0 if there is a dot at that index.
static int find_note(const char* text, int number) {
    for (;; ++text) {
        if (*text == ' ') continue;
        const int is_note = *text != '.';
        if (number-- == 0) return is_note ? read_note(text) : 0;
        text += is_note;
    }
}

// --- Music

static uint32_t music, step;

static void play_step(void) {
    const int bar = (int)(step / BarSteps) % Bars, quaver = (int)step % BarSteps;
    // The strings play the chord's notes one at a time. 0 to 2 are the chord's three notes, and 3 is the
    // first note again, two octaves higher.
    static const int8_t picking[BarSteps] = {0, 1, 2, 3, 2, 1, 2, 1};
    const int string = picking[quaver];
    const int plucked = string == 3 ? find_note(chords, bar * 3) + 24 : find_note(chords, bar * 3 + string);
    strike(next_channel(&strings), step & 1 ? StringOnRight : StringOnLeft, plucked);
    if (quaver == 0 || (quaver == 5 && music == LivelyMusic))
        strike(next_channel(&bass), BassVoice, find_note(chords, bar * 3) - 12);
    if (music == LivelyMusic) {
        const int note = find_note(melody, bar * BarSteps + quaver);
        if (note) strike(next_channel(&flute), FluteVoice, note);
        if (quaver == 0 || quaver == 3 || quaver == 6)
            strike(next_channel(&drums), SoftDrum, quaver == 0 ? 28 : 35);
    }
    ++step;
}

static void start_music(uint32_t chosen) {
    for (int channel = 0; channel < effects.first; ++channel) release(channel);
    music = chosen;
    step = 0;
}

// --- Effects. A run of bells is played one bell at a time.

static uint32_t run_note, run_left, run_tick;

static void play_effect(uint32_t effect) {
    // A pentatonic scale, whose notes fit every chord of the tune.
    static const uint8_t scale[] = {57, 60, 62, 64, 67, 69, 72, 74, 76, 79, 81, 84};
    const int channel = next_channel(&effects);
    const uint32_t strength = effect >> 16;
    switch (effect & 0xFFFF) {
        case CatchEffect: strike(channel, SmallBell, scale[strength < 11 ? strength : 11]); break;
        case BumpEffect:
            strike(channel, LoudDrum, 30);
            start_rush(next_channel(&effects), Splash);
            break;
        case GateEffect:
            run_note = 0;
            run_left = 10;
            break;
        case PaddleEffect: start_rush(channel, Paddle); break;
        case HurryEffect: strike(channel, SoftDrum, 62); break;
        case EndEffect: strike(channel, DeepBell, 33); break;
        case ChooseEffect: strike(channel, StringOnLeft, 69); break;
    }
}

static void go_on_with_run(uint32_t now) {
    if (run_left == 0 || now - run_tick < StrokeTicks) return;
    run_tick = now;
    --run_left;
    play_effect(CatchEffect | run_note++ << 16);
}

void play(void) {
    SHARED[Ready] = 0;
    AICA(MasterVolume) = 15;
    for (int channel = 0; channel < Channels; ++channel) release(channel);
    AICA(TimerA) = 0;
    AICA(InterruptsDone) = 0x7FF;
    AICA(InterruptsOn) = TimerAInterrupt;
    make_instruments();
    start_echo();
    start_rush(RiverChannel, River);

    uint32_t heard = SHARED[EffectsAsked], next_step = SHARED[Ticks];
    SHARED[Ready] = 1;
    for (;;) {
        const uint32_t now = SHARED[Ticks];
        if (SHARED[Music] != music) {
            start_music(SHARED[Music]);
            next_step = now;
        }
        while (heard != SHARED[EffectsAsked]) play_effect(SHARED[Effects + heard++ % EffectPlaces]);
        go_on_with_run(now);
        if (music != Silence && (int32_t)(now - next_step) >= 0) {
            next_step += StepTicks;
            play_step();
        }
        while (SHARED[Ticks] == now) continue;
    }
}
