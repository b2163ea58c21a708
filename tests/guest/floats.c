// Multiplies points by a matrix and computes their directions. The numbers are small and whole, so sums of
// products are exact, with and without fused multiply-adds.
#include "guest.h"

enum { size = 1024 };
typedef struct {
    float x, y, z, w;
} Point;
static Point points[size], moved[size];

// The matrix is stored by columns, so x uses elements 0, 4, 8 and 12.
static void transform(Point* to, const Point* from, const float* m, int count) {
    for (; count > 0; --count, ++to, ++from) {
        // Reads the whole point before writing, so source and target may be the same array.
        const float x = from->x, y = from->y, z = from->z, w = from->w;
        to->x = m[0] * x + m[4] * y + m[8] * z + m[12] * w;
        to->y = m[1] * x + m[5] * y + m[9] * z + m[13] * w;
        to->z = m[2] * x + m[6] * y + m[10] * z + m[14] * w;
        to->w = m[3] * x + m[7] * y + m[11] * z + m[15] * w;
    }
}

static uint32_t sum_of_directions(const Point* at, int count) {
    uint32_t sum = 0;
    for (; count > 0; --count, ++at) {
        // Matrix elements stay within 8 in size, so no coordinate exceeds 8 * 64 + 8 * 32 + 8 * 32
        // + 8 = 1032. The sum of three squares is then below 2^24 and exact in a float.
        const float length = __builtin_sqrtf(at->x * at->x + at->y * at->y + at->z * at->z);
        const float scale = 4096.0f / length;
        // Cuts off the fraction: (3, 4, 0) has length 5 and gives 2457 and 3276. The signed step
        // keeps negative values defined.
        sum += (uint32_t)(int32_t)(at->x * scale) ^ (uint32_t)(int32_t)(at->y * scale);
    }
    return sum;
}

int main(int count, char** arguments) {
    uint32_t random = 1, sum = 0;
    float matrix[16];
    for (int i = 0; i < 16; ++i) matrix[i] = (float)((int32_t)(next_random(&random) & 15) - 7);
    for (int i = 0; i < size; ++i) {
        points[i].x = (float)(1 + (int32_t)(next_random(&random) & 63));
        points[i].y = (float)((int32_t)(next_random(&random) & 63) - 32);
        points[i].z = (float)((int32_t)(next_random(&random) & 63) - 32);
        points[i].w = 1;
    }
    for (uint32_t rounds = number_of_rounds(count, arguments, 4); rounds > 0; --rounds) {
        // Changes one element per round, so rounds give different sums.
        matrix[rounds & 15] = (float)(rounds & 7);
        transform(moved, points, matrix, size);
        sum = sum * 31 + sum_of_directions(moved, size);
    }
    put_line("sum", sum);
    return 0;
}
