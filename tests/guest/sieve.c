// Counts prime numbers with the sieve of Eratosthenes.
#include "guest.h"

enum { size = 1 << 18 };
static uint8_t crossed[size];

// Clears the array first, so each round gives the same count. A number that is still not crossed
// when the loop reaches it has no smaller divisor except 1, so it is prime. Multiples stay far
// below the 32-bit limit.
static uint32_t count_primes(void) {
    uint32_t primes = 0;
    for (uint32_t i = 0; i < size; ++i) crossed[i] = 0;
    for (uint32_t i = 2; i < size; ++i) {
        if (crossed[i]) continue;
        ++primes;
        for (uint32_t multiple = 2 * i; multiple < size; multiple += i) crossed[multiple] = 1;
    }
    return primes;
}

int main(int count, char** arguments) {
    uint32_t primes = 0;
    for (uint32_t rounds = number_of_rounds(count, arguments, 1); rounds > 0; --rounds)
        primes += count_primes();
    put_line("primes", primes);
    return 0;
}
