// Output and exit for programs in run-guest. They write characters to one address, and their exit status to
// another.
#include "guest.h"

void put_char(char c) {
    *(volatile uint32_t*)OUTPUT_ADDRESS = (uint8_t)c;
}

_Noreturn void end(int status) {
    for (;;) *(volatile uint32_t*)(OUTPUT_ADDRESS + 4) = (uint32_t)status;
}
