// Output and exit for programs that run under Linux without a C library, for example in qemu-sh4.
#include "guest.h"

int system_call(int number, int a, const void* b, int c);

void put_char(char c) {
    system_call(4, 1, &c, 1);
}

_Noreturn void end(int status) {
    for (;;) system_call(1, status, 0, 0);
}
