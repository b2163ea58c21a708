// Calculates the CRC-32 of a block of bytes with a table.
#include "guest.h"

enum { size = 1 << 16 };
static uint8_t bytes[size];
static uint32_t table[256];

static void fill_table(void) {
    for (uint32_t i = 0; i < 256; ++i) {
        uint32_t crc = i;
        // Works from the lowest bit up with the reversed CRC-32 polynomial. For 128, seven shifts
        // leave 1, and the eighth step gives 0xEDB88320.
        for (int bit = 0; bit < 8; ++bit) crc = crc & 1 ? crc >> 1 ^ 0xEDB88320 : crc >> 1;
        table[i] = crc;
    }
}

// Neither inverts at the start nor at the end, so rounds can be chained as if the block were
// repeated.
static uint32_t crc_of(const uint8_t* at, uint32_t count, uint32_t crc) {
    while (count--) crc = table[(crc ^ *at++) & 0xFF] ^ crc >> 8;
    return crc;
}

int main(int count, char** arguments) {
    fill_table();
    uint32_t random = 1;
    for (uint32_t i = 0; i < size; ++i) bytes[i] = (uint8_t)next_random(&random);
    uint32_t crc = 0xFFFFFFFF;
    for (uint32_t rounds = number_of_rounds(count, arguments, 2); rounds > 0; --rounds)
        crc = crc_of(bytes, size, crc);
    put_line("crc", ~crc);
    return 0;
}
