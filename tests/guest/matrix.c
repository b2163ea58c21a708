// Multiplies matrices of integers.
#include "guest.h"

enum { size = 48 };
typedef uint32_t Matrix[size][size];
static Matrix a, b, c;

// `to` must not be `left` or `right`, because its elements are written while theirs are still
// needed. Sums wrap at 32 bits, which unsigned numbers allow.
static void multiply(Matrix to, Matrix left, Matrix right) {
    for (int row = 0; row < size; ++row) {
        for (int column = 0; column < size; ++column) {
            uint32_t sum = 0;
            for (int i = 0; i < size; ++i) sum += left[row][i] * right[i][column];
            to[row][column] = sum;
        }
    }
}

int main(int count, char** arguments) {
    uint32_t random = 1, sum = 0;
    for (int row = 0; row < size; ++row) {
        for (int column = 0; column < size; ++column) {
            a[row][column] = next_random(&random);
            b[row][column] = next_random(&random);
        }
    }
    for (uint32_t rounds = number_of_rounds(count, arguments, 2); rounds > 0; --rounds) {
        // The product goes to `c` and back to `a`, so no matrix is multiplied into itself. Each
        // round multiplies `a` by `b` twice.
        multiply(c, a, b);
        multiply(a, c, b);
    }
    for (int row = 0; row < size; ++row) {
        for (int column = 0; column < size; ++column) sum = sum * 31 + a[row][column];
    }
    put_line("matrix", sum);
    return 0;
}
