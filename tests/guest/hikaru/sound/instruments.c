#include "instruments.h"

// The fundamental of every sound has a period of 64 samples. Sounds that fade are cut off when they can no
// longer be heard.
enum { Period = 64, Circle = 1024, FirstPlace = 0x10000 };

Samples samples[Instruments];

static int32_t circle[Circle];  // a sine, in units of 2^-30

static int32_t times(int32_t a, int32_t b) {
    return (int32_t)((int64_t)a * b >> 30);
}

// Rotates a vector a little for each entry.
static void make_circle(void) {
    const int32_t step_x = 1073721611, step_y = 6588356;
    int32_t x = 1 << 30, y = 0;
    for (int i = 0; i < Circle; ++i) {
        circle[i] = y;
        const int32_t next_x = times(x, step_x) - times(y, step_y);
        y = times(y, step_x) + times(x, step_y);
        x = next_x;
    }
}

// One of the tones that add up to a sound. A pitch of 16 is the fundamental. A volume of 1 gives samples from
// -64 to 64.
typedef struct {
    int16_t pitch, volume;
    int32_t loss;  // how much volume is lost with every sample, in units of 2^-30
} Tone;
// For example, HALVED_AFTER(110) is the `loss` of a tone that fades to half its volume in 110 periods of the
// fundamental. A period has 64 samples, and 11629080 is ln 2 / 64, in units of 2^-30.
#define HALVED_AFTER(periods) (11629080 / (periods))
enum { Lasting = 0 };

static void add_tone(int16_t* to, int length, Tone tone) {
    int32_t volume = tone.volume << 20, angle = 0;
    for (int i = 0; i < length; ++i) {
        to[i] = (int16_t)(to[i] + (times(circle[angle >> 4 & (Circle - 1)], volume) >> 14));
        angle += tone.pitch * (Circle / Period);
        volume -= times(volume, tone.loss);
    }
}

static void make(Instrument instrument, int length, const Tone* tones) {
    static uint32_t place = FirstPlace;
    int16_t* const to = (int16_t*)place;
    for (int i = 0; i < length; ++i) to[i] = 0;
    for (; tones->volume; ++tones) add_tone(to, length, *tones);
    samples[instrument] = (Samples){place, (uint32_t)length};
    place += (uint32_t)length * 2;
}

void make_instruments(void) {
    make_circle();
    static const Tone koto[] = {{16, 64, HALVED_AFTER(110)}, {32, 60, HALVED_AFTER(80)},
                                {48, 46, HALVED_AFTER(60)},  {64, 30, HALVED_AFTER(36)},
                                {81, 24, HALVED_AFTER(24)},  {97, 16, HALVED_AFTER(15)},
                                {130, 14, HALVED_AFTER(7)},  {0, 0, 0}};
    make(Koto, 24000, koto);
    // The flute's tones do not fade, so a single period is enough. The chip repeats it.
    static const Tone flute[] = {{16, 110, Lasting}, {32, 26, Lasting}, {48, 14, Lasting}, {0, 0, 0}};
    make(Flute, Period, flute);
    static const Tone bass[] = {
        {16, 150, HALVED_AFTER(120)}, {32, 40, HALVED_AFTER(60)}, {48, 18, HALVED_AFTER(24)}, {0, 0, 0}};
    make(Bass, 16000, bass);
    static const Tone bell[] = {{16, 60, HALVED_AFTER(130)}, {32, 60, HALVED_AFTER(110)},
                                {44, 34, HALVED_AFTER(60)},  {86, 26, HALVED_AFTER(36)},
                                {142, 16, HALVED_AFTER(16)}, {0, 0, 0}};
    make(Bell, 24000, bell);
    static const Tone drum[] = {{16, 130, HALVED_AFTER(9)},
                                {25, 70, HALVED_AFTER(6)},
                                {37, 50, HALVED_AFTER(4)},
                                {71, 40, HALVED_AFTER(2)},
                                {0, 0, 0}};
    make(Drum, 6000, drum);
}

// The chip needs a pitch as an octave and a fraction. The table has these values for the notes C to B in
// octave 4.
uint32_t pitch_of(int note) {
    static const struct {
        int8_t octave;
        uint16_t fraction;
    } notes[12] = {{-2, 531}, {-2, 624}, {-2, 722}, {-2, 825}, {-2, 935}, {-1, 14},
                   {-1, 76},  {-1, 141}, {-1, 210}, {-1, 284}, {-1, 362}, {-1, 444}};
    int octave = -4;
    for (; note >= 12; note -= 12) ++octave;
    return (uint32_t)((octave + notes[note].octave) & 15) << 11 | notes[note].fraction;
}
