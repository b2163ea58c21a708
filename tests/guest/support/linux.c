// Output and exit by Linux system calls, for programs without a C library. qemu-sh4, for example, runs them.
#include "guest.h"

int system_call(int number, int a, const void* b, int c);

void put_char(char c) {
    system_call(4, 1, &c, 1);
}

_Noreturn void end(int status) {
    for (;;) system_call(1, status, 0, 0);
}
