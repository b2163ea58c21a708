// Tests bit fields that cross bytes and words, 64-bit numbers, divisions and remainders.
#include "guest.h"

// The fields take 91 bits, packed into 12 bytes. The 37 bits of wide start at bit 16, and last
// starts at bit 59.
struct Record {
    uint32_t kind : 3;
    int32_t offset : 13;
    uint64_t wide : 37;
    uint32_t flag : 1;
    int32_t small : 5;
    uint32_t last : 32;
} __attribute__((packed));

static uint32_t state = 7;

static uint64_t any_wide(void) {
    const uint64_t high = next_random(&state) ^ next_random(&state) << 16;
    // The final shift by 0 to 63 yields numbers of very different lengths.
    return (high << 32 | (next_random(&state) << 9 ^ next_random(&state))) >> (next_random(&state) & 63);
}

static uint64_t sum_of(const struct Record* records, int count) {
    uint64_t sum = 0;
    for (; count > 0; --count, ++records) {
        sum = sum * 31 + records->wide + (uint64_t)(int64_t)(records->offset * records->small);
        // Shifts by at most 7 + 1 places.
        sum ^= (uint64_t)records->last << (records->kind + records->flag);
    }
    return sum;
}

int main(int count, char** arguments) {
    static struct Record records[64];
    uint64_t sum = 0;
    for (uint32_t round = number_of_rounds(count, arguments, 200); round > 0; --round) {
        struct Record* record = &records[next_random(&state) & 63];
        // Setting the lowest bit keeps the divisor b from being 0.
        const uint64_t a = any_wide(), b = any_wide() | 1;
        // c is a or its complement, depending on bit 1 of b. d lies between 1 and 2^62, so c / d
        // can neither divide by zero nor overflow.
        const int64_t c = (int64_t)(a ^ -(b >> 1 & 1)), d = (int64_t)(b >> 2) + 1;
        record->kind += 1;
        // The remainder lies between -4000 and 4000, which fits 13 signed bits.
        record->offset = (int32_t)(c % 4001);
        record->wide = a / b ^ a % b;
        record->flag = a > b;
        record->small -= (int32_t)(c / d);
        record->last = (uint32_t)(a * b >> (a & 31));
        sum = sum * 31 + sum_of(records, 64);
    }
    put_line64("fields", sum);
    return 0;
}
