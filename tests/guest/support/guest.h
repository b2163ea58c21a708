// Functions that all guest programs use, whether they run under Linux or without an operating system.
#pragma once

#include <stdint.h>

void put_char(char c);
void put_text(const char* text);
void put_line(const char* name, uint32_t value);  // "name 0123ABCD"
void put_line64(const char* name, uint64_t value);

// The program's first argument, or `otherwise` if it has none.
uint32_t number_of_rounds(int count, char** arguments, uint32_t otherwise);

// Numbers that look random and are the same everywhere.
uint32_t next_random(uint32_t* state);

// Put this around a word that is compared with 0 right after it was computed. Otherwise, GCC 12.2 for the
// SH-4 may drop the comparison.
#define TESTED(word)                       \
    ({                                     \
        __typeof__((word) + 0) w = (word); \
        __asm__("" : "+r"(w));             \
        w;                                 \
    })
