// Prints the same text whether it is compiled for a TLCS-90 or for this computer.
#include <stdint.h>
#include <string.h>

#ifdef __SDCC
// Text leaves the TLCS-90 through this address. Without volatile the compiler could drop writes
// that nothing reads back.
static volatile __at(0xFFF0) uint8_t output;
static void put_char(char c) {
    output = (uint8_t)c;
}
#else
#include <stdio.h>
#define put_char putchar
#endif

static void put_line(const char* name, uint32_t value) {
    while (*name) put_char(*name++);
    // The top four bits go first, so leading zeros are printed: 0x26 gives 00000026.
    for (uint8_t digit = 0; digit < 8; ++digit, value <<= 4) put_char("0123456789abcdef"[value >> 28]);
    put_char('\n');
}

// All random data comes from this one state, so the order of the tests and of the draws decides
// what they work on.
static uint32_t random_state = 1;
static uint16_t next_random(void) {
    random_state = random_state * 1664525 + 1013904223;
    // The low bits of such a generator repeat after short periods, so the upper half is used. The
    // first call gives 0x3C88.
    return (uint16_t)(random_state >> 16);
}
// A random number. Many are close to 0, 0x100 or 0x8000, where carries and changes of sign happen.
static uint16_t any_word(void) {
    static const uint16_t edges[] = {0, 1, 0xFF, 0x100, 0x7FFF, 0x8000, 0xFFFF};
    const uint16_t choice = next_random();
    // One draw in four has its two lowest bits clear and picks an edge with the rest. The first
    // one does: 0x3C88 >> 2 is 0xF22, which leaves 3 when divided by 7, and so gives 0x100.
    return choice & 3 ? next_random() : edges[(choice >> 2) % 7];
}

// --- All operators of C on integers of all sizes

#define OPERATORS(name, type, unsigned_type)                                                      \
    static uint32_t name(type a, type b) {                                                        \
        const uint8_t count = (uint8_t)b & 7;                                                     \
        const type divisor = b == 0 || b == (type)-1 ? 3 : b;                                     \
        unsigned_type shifted = a; /* sdcc 4.2 doesn't truncate a shift in a longer expression */ \
        shifted <<= count;                                                                        \
        uint32_t sum = shifted;                                                                   \
        sum = sum * 31 + (unsigned_type)(a + b);                                                  \
        sum = sum * 31 + (unsigned_type)(a - b);                                                  \
        sum = sum * 31 + (unsigned_type)((unsigned_type)a * (uint32_t)(unsigned_type)b);          \
        sum = sum * 31 + (unsigned_type)(a / divisor);                                            \
        sum = sum * 31 + (unsigned_type)(a % divisor);                                            \
        sum = sum * 31 + (unsigned_type)((a & b) ^ (a | ~b));                                     \
        sum = sum * 31 + (unsigned_type)(a >> count);                                             \
        return sum * 31 + (a < b) + 2 * (a <= b) + 4 * (a == b) + 8 * (a > 5);                    \
    }
// The casts to unsigned_type cut each result to the size of the operands, so that an int of 16 or
// 32 bits gives the same. A shift count of 0 to 7 is valid even for bytes. Divisors 0 and -1
// become 3, since the first is undefined and the second overflows with the smallest signed value.
// The comparisons add up to one number: a = 7 and b = 9 give 1 + 2 + 8 = 11.
OPERATORS(unsigned_bytes, uint8_t, uint8_t)
OPERATORS(signed_bytes, int8_t, uint8_t)
OPERATORS(unsigned_words, uint16_t, uint16_t)
OPERATORS(signed_words, int16_t, uint16_t)
OPERATORS(unsigned_longs, uint32_t, uint32_t)
OPERATORS(signed_longs, int32_t, uint32_t)

static void test_operators(void) {
    uint32_t sums[6] = {0};
    for (uint16_t round = 0; round < 500; ++round) {
        // Each declarator is evaluated before the next, so every compiler draws a, b, c and d in
        // this order.
        const uint16_t a = any_word(), b = any_word();
        const uint32_t c = (uint32_t)a << 16 | any_word(), d = (uint32_t)b << 16 | any_word();
        sums[0] = sums[0] * 3 + unsigned_bytes((uint8_t)a, (uint8_t)b);
        sums[1] = sums[1] * 3 + signed_bytes((int8_t)a, (int8_t)b);
        sums[2] = sums[2] * 3 + unsigned_words(a, b);
        sums[3] = sums[3] * 3 + signed_words((int16_t)a, (int16_t)b);
        sums[4] = sums[4] * 3 + unsigned_longs(c, d);
        sums[5] = sums[5] * 3 + signed_longs((int32_t)c, (int32_t)d);
    }
    for (uint8_t i = 0; i < 6; ++i) put_line("operators ", sums[i]);
}

// --- Memory, pointers and calls

struct Record {
    uint8_t key;
    int16_t value;
    struct Record* next;
};

// Merges two lists sorted by value. When values are equal it takes from a, which keeps their
// order. lower points to the variable a or b itself, so one assignment moves the right list on.
static struct Record* merge(struct Record* a, struct Record* b) {
    struct Record head, *last = &head;
    while (a && b) {
        struct Record** const lower = b->value < a->value ? &b : &a;
        last = last->next = *lower;
        *lower = last->next;
    }
    last->next = a ? a : b;
    return head.next;
}

// Links count adjacent records into a sorted list. count must be at least 1, since halves of 0
// would never get smaller.
static struct Record* sort(struct Record* first, uint8_t count) {
    if (count == 1) {
        first->next = 0;
        return first;
    }
    return merge(sort(first, count / 2), sort(first + count / 2, count - count / 2));
}

static void test_records(void) {
    static struct Record records[200], copy[200];
    uint32_t sum = 0;
    for (uint8_t i = 0; i < 200; ++i) {
        records[i].key = i;
        records[i].value = (int16_t)any_word();
    }
    memcpy(copy, records, sizeof copy);
    for (const struct Record* at = sort(copy, 200); at; at = at->next)
        sum = sum * 31 + at->key + (uint16_t)at->value;
    put_line("records ", sum);
}

static void test_text(void) {
    static char text[64];
    uint32_t crc = 0xFFFFFFFF;
    strcpy(text, "The quick brown fox");
    strcat(text, " jumps over the lazy dog");
    for (const char* at = text; *at; ++at) {
        crc ^= (uint8_t)*at;
        // This is the common CRC-32, lowest bit first, which gives 414fa339 for this text.
        for (uint8_t bit = 0; bit < 8; ++bit) crc = crc & 1 ? crc >> 1 ^ 0xEDB88320 : crc >> 1;
    }
    put_line("text ", ~crc);
    // The z is at index 37, and the longer text compares greater, which adds 1: 0x26.
    put_line("found ", (uint32_t)(strchr(text, 'z') - text) + (strcmp(text, "The quick brown") > 0));
}

int main(void) {
    test_operators();
    test_records();
    test_text();
    // The lines contain no zero byte, so one can mark the end of the output.
    put_char(0);
    return 0;
}
