#include "interrupts.h"

#include "numbers.h"

#define INTERRUPT_CONTROL (*(volatile uint16_t*)0xFFD00000u)  // in the SH-4 itself
#define GRAPHICS_MASK WORD(0x15000084u)
#define DISPLAY_STATUS WORD(0x1A000018u)  // bit N: DISPLAY_SOURCE(N) has sent an interrupt
#define DISPLAY_SOURCE(number) WORD(0x1A000008u + 4 * (number))
enum { LinesAreSeparate = 0x80, AllButDisplay = 0x7F, PictureSource = 1, ListSource = 2 };
#define TRANSFER_STATUS HALF(0x04000004u)
enum { TransferEnded = 0x1000 };
enum { Vector = 0x600 };
#define LISTENING 0x40000000u
#define DEAF 0x50000000u

static volatile uint32_t counts[Events];

static void set_status(uint32_t value) {
    __asm__ volatile("ldc %0, sr" : : "r"(value) : "memory");
}

__attribute__((interrupt_handler, nosave_low_regs)) void interrupt(void) {
    const uint32_t sources = DISPLAY_STATUS;
    if (sources & 1 << PictureSource) {
        DISPLAY_SOURCE(PictureSource) = 1;
        ++counts[PictureEnds];
    }
    if (sources & 1 << ListSource) {
        DISPLAY_SOURCE(ListSource) = 1;
        ++counts[ListEnds];
    }
    if (TRANSFER_STATUS & TransferEnded) {
        TRANSFER_STATUS = TransferEnded;
        ++counts[TransferEnds];
    }
}

void start_interrupts(void) {
    __asm__ volatile("ldc %0, vbr" : : "r"((uint32_t)&interrupt - Vector));
    INTERRUPT_CONTROL = LinesAreSeparate;
    GRAPHICS_MASK = AllButDisplay;
    set_status(LISTENING);
}

uint32_t count_of(Event event) {
    return counts[event];
}

// Blocks interrupts while it checks the count. Otherwise, the event could happen between the check and SLEEP,
// and the SH-4 would sleep too long. During SLEEP, the SH-4 accepts interrupts even if they are blocked.
void sleep_until(Event event, uint32_t count) {
    set_status(DEAF);
    while ((int32_t)(counts[event] - count) < 0) __asm__ volatile("sleep" : : : "memory");
    set_status(LISTENING);
}
