#include "link.h"

#include "board.h"

static volatile uint8_t heard;
static volatile uint16_t patience;  // frames until the other cabinet counts as disconnected

// Called when a byte has been received or sent. If a byte has been sent, LINK_BYTE still holds the last
// received byte. A newly received byte always differs from the previous one, because the sender inverts the
// highest bit each time.
void __attribute__((interrupt_handler)) link_interrupt(void) {
    const uint8_t byte = LINK_BYTE;
    (void)STATUS;  // reading the status lets the next byte arrive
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
