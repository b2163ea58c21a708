/*
 * Prints text and hexadecimal numbers one character at a time through put_char(), and turns a seed
 * or an argument into numbers that are the same on every run.
 */
#include "guest.h"

void put_text(const char* text) {
    while (*text) put_char(*text++);
}

static void put_digits(uint32_t value) {
    /* From the highest four bits down, so zeros stay: 0x1F prints as 0000001F. */
    for (int shift = 28; shift >= 0; shift -= 4) put_char("0123456789ABCDEF"[value >> shift & 15]);
}

void put_line(const char* name, uint32_t value) {
    put_text(name);
    put_char(' ');
    put_digits(value);
    put_char('\n');
}

void put_line64(const char* name, uint64_t value) {
    put_text(name);
    put_char(' ');
    put_digits((uint32_t)(value >> 32));
    put_digits((uint32_t)value);
    put_char('\n');
}

uint32_t number_of_rounds(int count, char** arguments, uint32_t otherwise) {
    if (count < 2) return otherwise;
    uint32_t number = 0;
    for (const char* digit = arguments[1]; *digit; ++digit) number = number * 10 + (uint32_t)(*digit - '0');
    return number;
}

uint32_t next_random(uint32_t* state) {
    *state = *state * 1664525 + 1013904223;
    /* The low bits of such a generator repeat soonest, so the lowest eight are dropped. */
    return *state >> 8;
}
