#include "echo.h"

#include <stdint.h>

#include "aica.h"

enum { Quaver = 31 * 256, MemoryPlace = 0x100000, Words16K = 1, Words = 16 * 1024 };
// The delay memory holds samples in a floating-point format, in which a word of 0 would be a loud sample.
enum { NoSound = 0x6000 };
enum { Newest = 0, Left = 1, Right = 2 };  // numbers of the delays that start_echo() sets

// A step of the effect processor. A step can first write the current sum to memory or to an output. Then it
// adds a product to the sum. Only odd steps can access memory. A value that step N reads is available in step
// N + 2.
typedef struct {
    uint16_t ignored, input, action, age;
    uint16_t coefficient;  // the factor of the step's product
} Step;
enum {
    FromInputs = 1 << 15,
    TimesCoefficient = 1 << 13,
    Sent = 32 << 7,
    Delayed = 0 << 7,
    DelayedMore = 1 << 7,
    Keep = 1 << 6
};
enum { Write = 1 << 14, Read = 1 << 13, PutOut = 1 << 12, NewSum = 1 << 1, SameSum = 1 << 0 };
enum { One = 0x7FF8, Half = 0x3C00 };
#define AGE(place) ((place) << 9)
#define KEEP_AS(number) (Keep | (number) << 1)
#define OUTPUT(number) (PutOut | (number) << 8)
#define PRODUCT (FromInputs | TimesCoefficient)

static const Step steps[] = {
    [1] = {0, 0, Read, AGE(Left), 0},
    [3] = {0, KEEP_AS(0), Read, AGE(Right), 0},
    [4] = {0, PRODUCT | Delayed, NewSum, 0, Half},  // each echo is half as loud as the previous one
    [5] = {0, PRODUCT | Sent | KEEP_AS(1), SameSum, 0, One},
    [6] = {0, PRODUCT | Sent, SameSum, 0, 0},
    [7] = {0, PRODUCT | Delayed, Write | NewSum, AGE(Newest), One},
    [8] = {0, PRODUCT | DelayedMore, OUTPUT(0) | NewSum, 0, One},
    [9] = {0, 0, OUTPUT(1) | NewSum, 0, 0},
};

void start_echo(void) {
    volatile uint16_t* const memory = (volatile uint16_t*)MemoryPlace;
    for (int i = 0; i < Words; ++i) memory[i] = NoSound;
    AICA(EffectMemory) = Words16K << 13 | MemoryPlace >> 11;
    AICA(Delays + 4 * Newest) = 0;
    AICA(Delays + 4 * Left) = Quaver;
    AICA(Delays + 4 * Right) = Quaver * 3 / 2;
    for (uint32_t i = 0; i < sizeof steps / sizeof *steps; ++i) {
        const Step* const step = &steps[i];
        const uint16_t words[] = {step->ignored, step->input, step->action, step->age};
        AICA(Coefficients + 4 * i) = step->coefficient;
        for (uint32_t word = 0; word < 4; ++word) AICA(EffectSteps + 16 * i + 4 * word) = words[word];
    }
    AICA(EffectOutput) = 14 << 8 | 22;
    AICA(EffectOutput + 4) = 14 << 8 | 6;
}
