// What a guest program finds around it, in a processor's flat memory as well as under Linux.
#pragma once

#include <stdint.h>

void put_char(char c);
void put_text(const char* text);
void put_line(const char* name, uint32_t value);  // "name 0123ABCD"
void put_line64(const char* name, uint64_t value);

// The program's first argument.
uint32_t number_of_rounds(int count, char** arguments, uint32_t otherwise);

// Numbers that look random and are the same everywhere.
uint32_t next_random(uint32_t* state);

// A word that was computed just before it is compared with 0. GCC 12.2 for the SH-4 leaves the comparison out
// otherwise.
#define TESTED(word)                       \
    ({                                     \
        __typeof__((word) + 0) w = (word); \
        __asm__("" : "+r"(w));             \
        w;                                 \
    })
