// Copies memory in 32-bit words and in bytes.
#include "guest.h"

enum { size = 1 << 14 };
static uint32_t from[size], to[size + 1];

static void copy_words(uint32_t* target, const uint32_t* source, uint32_t count) {
    while (count--) *target++ = *source++;
}

static void copy_bytes(uint8_t* target, const uint8_t* source, uint32_t count) {
    while (count--) *target++ = *source++;
}

int main(int count, char** arguments) {
    uint32_t random = 1, sum = 0;
    for (int i = 0; i < size; ++i) from[i] = next_random(&random);
    for (uint32_t rounds = number_of_rounds(count, arguments, 2); rounds > 0; --rounds) {
        copy_words(to, from, size);
        // The target starts one byte past a word boundary, so source and target are never aligned
        // alike. The count is in bytes and covers a quarter of the array.
        copy_bytes((uint8_t*)from + 1, (const uint8_t*)to, size);
        // Moves the words down by one place and leaves the last word of from unchanged.
        copy_words(from, to + 1, size - 1);
    }
    // Multiplying by 31 makes the sum depend on the order of the words.
    for (int i = 0; i < size; ++i) sum = sum * 31 + from[i];
    put_line("copied", sum);
    return 0;
}
