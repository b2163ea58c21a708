#include "voices.h"

#include "aica.h"
#include "instruments.h"

// The speeds of a voice's envelope: 31 is the fastest.
#define ENVELOPE(attack, decay) ((decay) << 11 | (decay) << 6 | (attack))
#define RELEASE(speed) (15 << 10 | (speed))
enum { ToTheLeft = 20, ToTheRight = 4 };

static const struct {
    Instrument instrument;
    uint8_t volume;  // 0 is the loudest; adding 16 halves the volume
    uint8_t place, echo;
    uint16_t envelope1, envelope2;
} voices[Voices] = {
    [StringOnLeft] = {Koto, 12, ToTheLeft, 12, ENVELOPE(31, 0), RELEASE(13)},
    [StringOnRight] = {Koto, 12, ToTheRight, 12, ENVELOPE(31, 0), RELEASE(13)},
    [FluteVoice] = {Flute, 20, 0, 13, 4 << 11 | 18, RELEASE(14)},
    [BassVoice] = {Bass, 24, 0, 0, ENVELOPE(31, 0), RELEASE(14)},
    [SoftDrum] = {Drum, 24, 0, 8, ENVELOPE(31, 0), RELEASE(14)},
    [LoudDrum] = {Drum, 4, 0, 9, ENVELOPE(31, 0), RELEASE(14)},
    [SmallBell] = {Bell, 18, 0, 13, ENVELOPE(31, 0), RELEASE(12)},
    [DeepBell] = {Bell, 8, 0, 13, ENVELOPE(31, 0), RELEASE(10)},
};

// Releases the keys of all voices that have ended. Otherwise, the next KeyChange would restart these voices.
// This includes voices that can end before the KeyChange, because checking all channels takes a few samples.
static void release_ended_voices(void) {
    enum { Lowered = 0x1FFF, AlmostSilent = 900, LastSamples = 128 };
    for (int channel = 0; channel < Channels; ++channel) {
        const uint32_t control = CHANNEL(channel, Control);
        if (!(control & KeyDown)) continue;
        AICA(ShownChannel) = (uint32_t)channel << 8;
        const int ends = !(control & Loops) && AICA(ShownPlace) + LastSamples > CHANNEL(channel, LoopEnd);
        if (ends || (AICA(ShownVoice) & Lowered) > AlmostSilent)
            CHANNEL(channel, Control) = control & ~KeyDown;
    }
}

// Lets the channel's voice fade. Changes only the key's bits in the register, because the fading voice still
// needs all other bits.
void release(int channel) {
    release_ended_voices();
    CHANNEL(channel, Control) = (CHANNEL(channel, Control) & ~KeyDown) | KeyChange;
}

void strike(int channel, Voice voice, int note) {
    const Instrument instrument = voices[voice].instrument;
    const Samples* const sound = &samples[instrument];
    const uint32_t wobble = 20 << 10 | 2 << 8 | 2 << 5;  // the pitch wobbles like a flautist's breath
    release(channel);
    CHANNEL(channel, StartLow) = sound->place & 0xFFFF;
    CHANNEL(channel, LoopStart) = 0;
    CHANNEL(channel, LoopEnd) = sound->length;
    CHANNEL(channel, Envelope1) = voices[voice].envelope1;
    CHANNEL(channel, Envelope2) = voices[voice].envelope2;
    CHANNEL(channel, Pitch) = pitch_of(note);
    CHANNEL(channel, Wobble) = instrument == Flute ? wobble : 0;
    CHANNEL(channel, EffectSend) = (uint32_t)voices[voice].echo << 4;
    CHANNEL(channel, DirectSend) = 15 << 8 | voices[voice].place;
    CHANNEL(channel, Volume) = (uint32_t)voices[voice].volume << 8 | PlainVolume;
    CHANNEL(channel, Control) = KeyChange | KeyDown | (instrument == Flute ? Loops : 0) | sound->place >> 16;
}

// Plays the chip's own noise through its filter.
void start_rush(int channel, Rush rush) {
    static const struct {
        uint8_t volume;
        uint16_t brightness;  // 0 to 0x1FFF
        uint16_t envelope1, envelope2;
    } rushes[Rushes] = {
        [River] = {52, 0x1880, ENVELOPE(12, 0), RELEASE(10)},
        [Splash] = {30, 0x1700, ENVELOPE(31, 16), RELEASE(16)},
        [Paddle] = {46, 0x1B80, ENVELOPE(14, 16), RELEASE(18)},
    };
    enum { PlainFilter = 4 };
    release(channel);
    CHANNEL(channel, LoopStart) = 0;
    CHANNEL(channel, LoopEnd) = 0x8000;
    CHANNEL(channel, Envelope1) = rushes[rush].envelope1;
    CHANNEL(channel, Envelope2) = rushes[rush].envelope2;
    CHANNEL(channel, Pitch) = 0;
    CHANNEL(channel, Wobble) = 0;
    CHANNEL(channel, EffectSend) = 0;
    CHANNEL(channel, DirectSend) = 15 << 8;
    CHANNEL(channel, Volume) = (uint32_t)rushes[rush].volume << 8 | PlainFilter;
    for (uint32_t i = 0; i < 5; ++i) CHANNEL(channel, FilterLevels + 4 * i) = rushes[rush].brightness;
    CHANNEL(channel, FilterRates) = CHANNEL(channel, FilterRates + 4) = 0;
    CHANNEL(channel, Control) = KeyChange | KeyDown | Loops | Noise;
}
