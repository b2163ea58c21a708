// The compiler inserts calls to these functions, for example to copy a struct.
#include <stddef.h>
#include <stdint.h>

void* memset(void* to, int value, size_t bytes) {
    for (uint8_t* at = to; bytes-- > 0;) *at++ = (uint8_t)value;
    return to;
}

void* memcpy(void* restrict to, const void* restrict from, size_t bytes) {
    const uint8_t* source = from;
    for (uint8_t* at = to; bytes-- > 0;) *at++ = *source++;
    return to;
}
