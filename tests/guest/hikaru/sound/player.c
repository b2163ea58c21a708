// The sound program: plays the tune and the effects that the SH-4 asks for.
#include "aica.h"
#include "echo.h"
#include "instruments.h"
#include "shared.h"
#include "tune.h"

#define SHARED ((volatile uint32_t*)SharedPlace)

enum { StepTicks = 31, StrokeTicks = 12 };  // a quaver, and from string to string in a run

// --- Channels. A few for each part, so that a note may ring on while the next begins.

enum {
    StringChannel = 0,
    StringChannels = 8,
    FluteChannel = 8,
    BassChannel = 10,
    DrumChannel = 12,
    RiverChannel = 14,
    EffectChannel = 16,
    EffectChannels = 8
};

typedef struct {
    Instrument instrument;
    uint8_t volume;  // 0 is the loudest, 16 more halve it
    uint8_t place;   // as DirectSend has it
    uint8_t echo;    // 0 to 15
    uint16_t envelope1, envelope2;
} Voice;

static const Voice string_left = {Koto, 20, 20, 12, 31, 15 << 10 | 13},
                   string_right = {Koto, 20, 4, 12, 31, 15 << 10 | 13};
static const Voice flute = {Flute, 28, 0, 13, 4 << 11 | 0 << 6 | 18, 15 << 10 | 12},
                   bass = {Bass, 32, 0, 0, 31, 15 << 10 | 14};
static const Voice drum = {Drum, 32, 0, 8, 31, 15 << 10 | 14}, bell = {Bell, 14, 0, 13, 31, 15 << 10 | 12};
static const Voice deep_bell = {Bell, 8, 0, 13, 31, 15 << 10 | 10},
                   thump = {Drum, 2, 0, 9, 31, 15 << 10 | 14};

static void release(int channel) {
    CHANNEL(channel, Control) = KeyChange;
}

static void strike(int channel, const Voice* voice, int note) {
    const Samples* const sound = &samples[voice->instrument];
    release(channel);
    CHANNEL(channel, StartLow) = sound->place & 0xFFFF;
    CHANNEL(channel, LoopStart) = sound->loop;
    CHANNEL(channel, LoopEnd) = sound->end;
    CHANNEL(channel, Envelope1) = voice->envelope1;
    CHANNEL(channel, Envelope2) = voice->envelope2;
    CHANNEL(channel, Pitch) = pitch_of(note);
    CHANNEL(channel, Wobble) = voice->instrument == Flute ? 20 << 10 | 2 << 8 | 2 << 5 : 0;
    CHANNEL(channel, EffectSend) = (uint32_t)voice->echo << 4;
    CHANNEL(channel, DirectSend) = 15 << 8 | voice->place;
    CHANNEL(channel, Volume) = (uint32_t)voice->volume << 8 | PlainVolume;
    CHANNEL(channel, Control) =
        KeyChange | KeyDown | (voice->instrument == Flute ? Loops : 0) | sound->place >> 16;
}

// Water, wind or a splash: noise through the filter, as bright as told, 0 to 0x1FFF.
static void rush(int channel, uint32_t volume, uint32_t brightness, uint32_t envelope1, uint32_t envelope2) {
    release(channel);
    CHANNEL(channel, LoopStart) = 0;
    CHANNEL(channel, LoopEnd) = 0x8000;
    CHANNEL(channel, Envelope1) = envelope1;
    CHANNEL(channel, Envelope2) = envelope2;
    CHANNEL(channel, Pitch) = 0;
    CHANNEL(channel, Wobble) = 0;
    CHANNEL(channel, EffectSend) = 0;
    CHANNEL(channel, DirectSend) = 15 << 8;
    CHANNEL(channel, Volume) = volume << 8 | 4;
    for (uint32_t i = 0; i < 5; ++i) CHANNEL(channel, FilterLevels + 4 * i) = brightness;
    CHANNEL(channel, FilterRates) = CHANNEL(channel, FilterRates + 4) = 0;
    CHANNEL(channel, Control) = KeyChange | KeyDown | Loops | Noise;
}

// --- Reading the tune

static int read_note(const char* text) {
    static const int8_t semitones[] = {9, 11, 0, 2, 4, 5, 7};  // from A on
    return semitones[text[0] - 'A'] + (text[1] - '0') * 12;
}

// The one with that number among notes and dots. 0: a dot.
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
    // Up the chord and down again.
    static const int8_t strings[BarSteps] = {0, 1, 2, 3, 2, 1, 2, 1};
    const int string = strings[quaver];
    const int plucked = string == 3 ? find_note(chords, bar * 3) + 24 : find_note(chords, bar * 3 + string);
    strike(StringChannel + (int)step % StringChannels, step & 1 ? &string_right : &string_left, plucked);
    if (quaver == 0 || (quaver == 5 && music == LivelyMusic))
        strike(BassChannel, &bass, find_note(chords, bar * 3) - 12);
    if (music == LivelyMusic) {
        const int note = find_note(melody, bar * BarSteps + quaver);
        if (note) {
            release(FluteChannel + 1 - (int)(step & 1));
            strike(FluteChannel + (int)(step & 1), &flute, note);
        }
        if (quaver == 0 || quaver == 3 || quaver == 6) strike(DrumChannel, &drum, quaver == 0 ? 28 : 35);
    }
    ++step;
}

static void start_music(uint32_t chosen) {
    for (int channel = 0; channel < RiverChannel; ++channel) release(channel);
    music = chosen;
    step = 0;
}

// --- Effects. A run of bells is played string by string.

static uint32_t run_note, run_left, run_tick;

static void play_effect(uint32_t effect) {
    static uint32_t turn;
    static const uint8_t scale[] = {57, 60, 62, 64, 67, 69,
                                    72, 74, 76, 79, 81, 84};  // five notes that always fit
    const int channel = EffectChannel + (int)(turn++ % EffectChannels);
    const uint32_t strength = effect >> 16;
    switch (effect & 0xFFFF) {
        case CatchEffect: strike(channel, &bell, scale[strength < 11 ? strength : 11]); break;
        case BumpEffect:
            strike(channel, &thump, 30);
            rush(EffectChannel + (int)(turn++ % EffectChannels), 30, 0x1700, 16 << 11 | 16 << 6 | 31,
                 15 << 10 | 16);
            break;
        case GateEffect:
            run_note = 0;
            run_left = 10;
            break;
        case PaddleEffect: rush(channel, 66, 0x1500, 18 << 11 | 18 << 6 | 20, 15 << 10 | 18); break;
        case HurryEffect: strike(channel, &drum, 62); break;
        case EndEffect: strike(channel, &deep_bell, 33); break;
        case ChooseEffect: strike(channel, &string_left, 69); break;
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
    for (int channel = 0; channel < 64; ++channel) release(channel);
    AICA(TimerA) = 0;
    AICA(InterruptsDone) = 0x7FF;
    AICA(InterruptsOn) = TimerAInterrupt;
    make_instruments();
    start_echo();
    rush(RiverChannel, 52, 0x1880, 12, 15 << 10 | 10);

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
