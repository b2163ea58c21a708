// The program of the MIE's Z80. It reads the controls from the cabinet's I/O board when the SH-4 asks for
// them.
#include <stdint.h>

#include "shared.h"

__sfr __at(0x02) interrupt_mask;
__sfr __at(0x08) port_directions;
__sfr __at(0x10) uart_data;
__sfr __at(0x11) uart_high;
__sfr __at(0x13) uart_control;
__sfr __at(0x15) uart_status;
__sfr __at(0x90) line_control;

#define SHARED ((volatile uint8_t*)SharedPlace)

void main(void);

// Must be the first function, because the ROM jumps to the program's first byte.
void start(void) __naked {
    __asm__("ld sp,#0xF000\n jp _main");
}

enum { Sync = 0xE0, Escape = 0xD0, Everybody = 0xFF, Address = 1 };
enum { Fine = 1, NoAnswer = 0 };

static uint8_t reply[120], sum;

static void send(uint8_t byte) {
    sum += byte;
    if (byte == Sync || byte == Escape) {
        uart_data = Escape;
        --byte;
    }
    uart_data = byte;
}

static void send_packet(uint8_t node, const uint8_t* data, uint8_t length) {
    line_control = 1;
    while (!(uart_status & 0x20)) {
    }
    uart_data = Sync;
    sum = 0;
    send(node);
    send(length + 1);
    while (length--) send(*data++);
    send(sum);
    while (!(uart_status & 0x40)) {
    }
    line_control = 0;
}

// False if no byte arrives in time.
static uint8_t receive(uint8_t* byte) {
    uint16_t patience = 4000;
    while (!(uart_status & 1))
        if (--patience == 0) return 0;
    *byte = uart_data;
    return 1;
}

static uint8_t receive_plain(uint8_t* byte) {
    if (!receive(byte)) return 0;
    if (*byte != Escape) return 1;
    if (!receive(byte)) return 0;
    ++*byte;
    return 1;
}

// Returns the answer's status, and puts the whole answer into `reply`.
static uint8_t receive_packet(void) {
    uint8_t byte, length, i, total;
    do
        if (!receive(&byte)) return NoAnswer;
    while (byte != Sync);
    if (!receive_plain(&byte) || !receive_plain(&length)) return NoAnswer;
    total = byte + length;
    for (i = 0; i < length; ++i) {
        if (!receive_plain(&byte)) return NoAnswer;
        if (i + 1 == length) break;
        total += byte;
        if (i < sizeof reply) reply[i] = byte;
    }
    return byte == total ? reply[0] : NoAnswer;
}

static uint8_t ask(const uint8_t* data, uint8_t length) {
    send_packet(Address, data, length);
    return SHARED[LastStatus] = receive_packet();
}

static void find_boards(void) {
    static const uint8_t forget_addresses[] = {0xF0, 0xD9}, take_address[] = {0xF1, Address},
                         identify[] = {0x10};
    uint8_t i;
    send_packet(Everybody, forget_addresses, 2);
    send_packet(Everybody, take_address, 2);
    SHARED[Boards] = receive_packet() == Fine;
    SHARED[Identity] = 0;
    if (SHARED[Boards] && ask(identify, 1) == Fine)
        for (i = 0; i < IdentityBytes; ++i) SHARED[Identity + i] = reply[2 + i];
}

static void read_controls(void) {
    static const uint8_t questions[] = {0x20, 1, 2, 0x21, 1, 0x22, 1};
    static uint8_t lamps[3];
    // Layout of the reply after its first byte:
    //     1, system byte, two bytes of switches
    //     1, two bytes of coins
    //     1, two bytes of the wheel
    if (ask(questions, sizeof questions) != Fine) return;
    SHARED[System] = reply[2];
    SHARED[Switches] = reply[3];
    SHARED[Switches + 1] = reply[4];
    SHARED[Coins] = reply[7];
    SHARED[Wheel] = reply[9];
    lamps[0] = 0x32;
    lamps[1] = 1;
    lamps[2] = SHARED[Lamps];
    ask(lamps, sizeof lamps);
}

void main(void) {
    uart_control = 0x80;
    uart_data = 8;  // 115,200 baud
    uart_high = 0;
    uart_control = 3;
    // Lets the graphics chips' interrupts through to the master SH-4.
    interrupt_mask = 1;
    port_directions = (uint8_t) ~(1 << 2);

    find_boards();
    for (;;) {
        const uint8_t asked = SHARED[Asked];
        if (asked == SHARED[Answered]) continue;
        read_controls();
        SHARED[Answered] = asked;
    }
}
