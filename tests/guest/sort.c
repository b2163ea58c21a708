// Quicksort, with insertion sort for short runs.
#include "guest.h"

enum { size = 1 << 14 };
static int32_t values[size];

// `last` is the last element itself, not the place behind it. A run of one element or none is left
// as it is.
static void insertion_sort(int32_t* first, int32_t* last) {
    for (int32_t* next = first + 1; next <= last; ++next) {
        const int32_t value = *next;
        int32_t* hole = next;
        for (; hole > first && hole[-1] > value; --hole) *hole = hole[-1];
        *hole = value;
    }
}

// Splits the run around a middle value, sorts the left part by recursion and continues with the
// right part in the loop. Runs of 13 or fewer go to insertion_sort().
static void sort(int32_t* first, int32_t* last) {
    while (last - first > 12) {
        // A copy is needed, since the swaps can move this element.
        const int32_t middle = first[(last - first) / 2];
        int32_t *low = first, *high = last;
        while (low <= high) {
            while (*low < middle) ++low;
            while (*high > middle) --high;
            // Equal elements are swapped too, so both pointers always move on and the loop ends.
            if (low <= high) {
                const int32_t value = *low;
                *low++ = *high;
                *high-- = value;
            }
        }
        sort(first, high);
        first = low;
    }
    insertion_sort(first, last);
}

int main(int count, char** arguments) {
    uint32_t random = 1, sum = 0;
    for (uint32_t rounds = number_of_rounds(count, arguments, 1); rounds > 0; --rounds) {
        // The offset makes some values negative.
        for (int i = 0; i < size; ++i) values[i] = (int32_t)(next_random(&random) - (1 << 23));
        sort(values, values + size - 1);
        for (int i = 1; i < size; ++i) {
            if (values[i - 1] > values[i]) return 1;
            sum = sum * 31 + (uint32_t)values[i];
        }
    }
    put_line("sorted", sum);
    return 0;
}
