// A timer interrupts this program while it computes, while it waits for a variable, and while it sleeps.
#include "guest.h"

#define REGISTER(type, address) (*(volatile type*)(address))
#define IPRA REGISTER(uint16_t, 0xFFD00004)
#define TSTR REGISTER(uint8_t, 0xFFD80004)
#define TCOR0 REGISTER(uint32_t, 0xFFD80008)
#define TCNT0 REGISTER(uint32_t, 0xFFD8000C)
#define TCR0 REGISTER(uint16_t, 0xFFD80010)
#define INTEVT REGISTER(uint32_t, 0xFF000028)

enum { timer_interrupts = 0x0020, timer_0_event = 0x400, timer_0_priority = 0x5000 };
enum { vector = 0x600, all_blocked = 0x10000000, mask = 0xF0, privileged = 0x40000000 };

static volatile uint32_t ticks, wrong_events;

// The processor enters an interrupt with its second bank of r0 to r7, while main() uses the first.
// The low registers therefore need no saving.
__attribute__((interrupt_handler, nosave_low_regs)) void tick(void) {
    if (INTEVT != timer_0_event) ++wrong_events;
    // Clears the underflow flag and leaves the interrupt enabled. With the flag still set, the
    // interrupt would be accepted again after the return.
    TCR0 = timer_interrupts;
    ++ticks;
}

static void set_status(uint32_t value) {
    __asm__ volatile("ldc %0, sr" : : "r"(value) : "memory");
}

static uint32_t next_prime(uint32_t number) {
    for (;;) {
        uint32_t divisor = 2;
        ++number;
        while (divisor * divisor <= number && number % divisor != 0) ++divisor;
        if (divisor * divisor > number) return number;
    }
}

int main(void) {
    // The processor jumps to VBR + 0x600 for an interrupt, so this base makes it land on tick()
    // itself. It must be set before interrupts are allowed.
    __asm__ volatile("ldc %0, vbr" : : "r"((uint32_t)&tick - vector));
    IPRA = timer_0_priority;
    // The timer counts down through 0 and reloads, so it underflows every 1000 counts.
    TCOR0 = 999;
    TCNT0 = 999;
    TCR0 = timer_interrupts;
    set_status(privileged);
    TSTR = 1;

    uint32_t prime = 2, primes = 1;
    // The last prime found is 5003, the first one past the limit, and it is counted too.
    for (; prime < 5000; ++primes) prime = next_prime(prime);
    put_line("primes", primes);
    put_line("after", prime);
    if (ticks < 10) return 1;

    const uint32_t waited_from = ticks;
    while (ticks - waited_from < 50) continue;

    const uint32_t slept_from = ticks;
    // Each sleep must end with exactly one tick.
    for (int i = 0; i < 50; ++i) __asm__ volatile("sleep" : : : "memory");
    if (ticks - slept_from != 50) return 2;

    // A blocked interrupt stays pending, and is accepted when the mask no longer blocks it.
    set_status(privileged | mask);
    // Mask 15 blocks the timer's priority of 5. The flag must appear while `ticks` stays the same.
    const uint32_t blocked_from = ticks;
    while (!(TCR0 & 0x0100)) continue;
    if (ticks != blocked_from) return 3;
    set_status(privileged);
    if (ticks != blocked_from + 1) return 4;
    // No tick may change the number while it is printed.
    set_status(privileged | all_blocked);
    put_line("ticks", ticks);
    return wrong_events == 0 ? 0 : 5;
}
