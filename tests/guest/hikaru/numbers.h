// Arithmetic for programs without a C library.
#pragma once

#include <stdint.h>

#include "guest.h"

#define PI 3.14159265f

static inline int smaller(int a, int b) {
    return a < b ? a : b;
}
static inline int larger(int a, int b) {
    return a > b ? a : b;
}
// The lower bound is tested first, so clamp_int(5, 8, 3) gives 8. Callers should pass low <= high.
static inline int clamp_int(int value, int low, int high) {
    return value < low ? low : value > high ? high : value;
}
static inline float smaller_float(float a, float b) {
    return a < b ? a : b;
}
static inline float larger_float(float a, float b) {
    return a > b ? a : b;
}
static inline float clamp(float value, float low, float high) {
    return value < low ? low : value > high ? high : value;
}
// `part` is not clamped: 0 gives a, 1 gives b, and values outside that range go beyond a or b. For
// example, mix(2, 6, 0.25) is 3.
static inline float mix(float a, float b, float part) {
    return a + (b - a) * part;
}
static inline float absolute(float value) {
    return value < 0 ? -value : value;
}
static inline float square_root(float value) {
    return __builtin_sqrtf(value);
}

// A floating-point number, and its bits in memory.
typedef union {
    // Writing one member and reading the other reinterprets the same 32 bits without converting
    // the number: 1.0f becomes 0x3F800000.
    float real;
    uint32_t bits;
} Word;
static inline uint32_t bits_of(float value) {
    return ((Word){.real = value}).bits;
}
static inline float real_of(uint32_t bits) {
    return ((Word){.bits = bits}).real;
}

float sine(float angle);
// Cosine is sine a quarter turn ahead, so it has the same small error.
static inline float cosine(float angle) {
    return sine(angle + PI / 2);
}
