// Tests calculations that compilers leave to library functions on small processors: divisions, 64-bit numbers
// and floats. Also tests signed and narrow numbers in memory, recursion and calls through pointers.
#include "guest.h"

// All tests draw from this one sequence, so their results depend on the order in which they run.
static uint32_t state = 1;

// A random number of any size.
static uint32_t any_number(void) {
    const uint32_t high = next_random(&state) << 16;
    const uint32_t number = high ^ next_random(&state);
    // The shift by 0 to 31 bits makes short numbers appear as well as long ones.
    return number >> (next_random(&state) & 31);
}

static uint64_t integers(uint32_t rounds) {
    uint64_t sum = 0;
    while (rounds-- > 0) {
        // The lowest bit is set so that no division is by 0. The divisor below is a product of two
        // odd numbers, so it is odd too.
        const uint32_t a = any_number(), b = any_number() | 1;
        // If bit 1 of `b` is set, `c` gets all bits of `a` inverted, so that both signs occur.
        const int32_t c = (int32_t)(a ^ -(b >> 1 & 1)), d = (int32_t)(b >> 1) + 1;
        const uint64_t wide = (uint64_t)a << 32 | b, divisor = (uint64_t)b * (any_number() | 1);
        sum = sum * 31 + a / b + a % b;
        sum = sum * 31 + (uint32_t)(c / d) + (uint32_t)(c % d);
        sum = sum * 31 + wide / divisor + wide % divisor;
        // Shifts of 64 or more are undefined in C, so only six bits of each count are used.
        sum ^= (uint64_t)((int64_t)wide >> (a & 63)) + (wide << (b & 63)) + (uint64_t)((int64_t)c * d);
    }
    return sum;
}

static uint64_t floats(uint32_t rounds) {
    double sum = 0;
    float small = 0;
    while (rounds-- > 0) {
        const double a = any_number(), b = (int32_t)any_number();
        // `a` is never negative, so the divisor is at least 3.
        sum = (sum + a * b) / (a + 3.0) - b;
        small = small * 0.75f + (float)(sum < b ? a : b);
    }
    return (uint64_t)(int64_t)(sum * 1024) ^ (uint64_t)(int64_t)small;
}

// Volatile arrays force real loads and stores of 8 and 16 bits, with sign extension. The products
// fit into 16 bits: -128 * 77 is -9856.
static uint32_t narrow(void) {
    static volatile int8_t bytes[64];
    static volatile int16_t halves[64];
    uint32_t sum = 0;
    for (int i = 0; i < 64; ++i) {
        bytes[i] = (int8_t)any_number();
        halves[i] = (int16_t)(bytes[i] * 77);
    }
    for (int i = 0; i < 64; ++i) sum = sum * 31 + (uint32_t)(bytes[i] + halves[63 - i]) + (uint8_t)bytes[i];
    return sum;
}

// The depth grows quickly with `m`. For m = 2 the result is 2 * n + 3, so main() prints 21.
static uint32_t ackermann(uint32_t m, uint32_t n) {
    if (m == 0) return n + 1;
    return ackermann(m - 1, n == 0 ? 1 : ackermann(m, n - 1));
}

int main(int count, char** arguments) {
    // The pointers are volatile, so they must be loaded and the calls stay indirect.
    static uint64_t (*const volatile functions[])(uint32_t) = {integers, floats};
    const uint32_t rounds = number_of_rounds(count, arguments, 500);
    for (int i = 0; i < 2; ++i) put_line64("numbers", functions[i](rounds));
    put_line("narrow", narrow());
    put_line("recursion", ackermann(2, 9));
    return 7;
}
