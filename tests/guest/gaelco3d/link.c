#include "link.h"

#include "board.h"

static volatile uint8_t heard;
static volatile uint16_t patience;  // frames until the other cabinet counts as disconnected

// Called when a byte has been received, and also when a byte has been sent.
void __attribute__((interrupt_handler)) link_interrupt(void) {
    const uint8_t byte = LINK_BYTE;
    (void)STATUS;  // reading the status lets the next byte arrive
    // Each received byte differs from the previous one, because the sender inverts the highest bit.
    if (byte != heard) patience = 60;
    heard = byte;
}

void tell_place(uint8_t place) {
    static uint8_t turn;
    turn ^= 0x80;
    LINK_SEND = place | turn;
    if (patience > 0) --patience;
}

bool other_cabinet(uint8_t* place) {
    *place = heard & 0x7F;
    return patience > 0;
}
