#include "numbers.h"

// Works for angles of any size, with an error of about 0.001.
float sine(float angle) {
    const float turns = angle * (1 / (2 * PI));
    float part = turns - (float)(int)turns;  // part of a whole turn, -1 to 1
    if (part > 0.5f) part -= 1;
    if (part < -0.5f) part += 1;
    const float arch = part * (8 - 16 * absolute(part));
    return arch * (0.775f + 0.225f * absolute(arch));
}
