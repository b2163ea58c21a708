// A test program that runs on both I/O boards. It handles the JVS commands for switches, coins, analog values
// and outputs.
#include <stdint.h>

// --- Access to the boards' hardware. Switches read 0 while closed.

typedef struct {
    uint8_t port, first;  // the port to read, and the bit of the row's first switch
    uint8_t switches[8];  // each switch's bit number in the player's JVS word; 16 if there is no switch
} Row;

#ifdef __SDCC_tlcs90

#define REGISTER(address) (*(volatile uint8_t*)(address))
#define read_port(port) REGISTER(0xFFC0 + 2 * (port))
static const Row rows[2][2] = {{{2, 0, {15, 10, 11, 13, 12, 9, 8, 7}}, {1, 0, {6, 5, 4, 3, 14, 16, 16, 16}}},
                               {{0, 0, {15, 10, 11, 13, 12, 9, 8, 7}}, {4, 0, {6, 5, 4, 3, 14, 16, 16, 16}}}};

// Where the interrupt handler stores the next received byte, in a ring buffer from FE00 to FEFF.
volatile uint8_t* volatile received_end;
// Set by send_byte, which then waits until it is cleared outside the main program, so it must be
// volatile.
volatile uint8_t sending;
static volatile uint8_t* received;

static void start_board(void) {
    REGISTER(0xFFD2) = 0;  // no watchdog
    REGISTER(0xFFC6) = 0xFF;
    REGISTER(0xFFC7) = 0x14;  // port 3's outputs: the sense level (bit 2), the line driver (bit 4)
    REGISTER(0xFFCB) = REGISTER(0xFFCC) = 0x0F;
    REGISTER(0xFFCD) = 0xEE;
    REGISTER(0xFFE9) = 0x02;
    REGISTER(0xFFE6) = 0x29;
    REGISTER(0xFFEF) = 0xF7;
    REGISTER(0xFFF4) = 0x0C;
    REGISTER(0xFFF5) = 0x48;
    // Both pointers must be valid before interrupts are enabled, since the handler stores through
    // received_end.
    received = (volatile uint8_t*)0xFE00;
    received_end = received;
    sending = 0;
    __asm__("ei");
}
// The buffer fills exactly one page, so the low bytes are enough to compare. Equal pointers mean
// an empty buffer, so at most 255 bytes can wait.
static uint8_t has_byte(void) {
    return (uint8_t)(uint16_t)received != (uint8_t)(uint16_t)received_end;
}
static uint8_t take_byte(void) {
    const uint8_t byte = *received;
    // Only the low byte counts up, so FEFF is followed by FE00.
    received = (volatile uint8_t*)(0xFE00 | (uint8_t)((uint16_t)received + 1));
    return byte;
}
static void send_byte(uint8_t byte) {
    // Set before the byte goes out. If it were set afterwards, it could overwrite the clearing,
    // and the loop below would never end.
    sending = 1;
    REGISTER(0xFFC6) &= ~0x10;
    REGISTER(0xFFE8) = byte;
    while (sending) {
    }
}
static void set_sense(uint8_t on) {
    REGISTER(0xFFC6) = on ? 0xFB : 0xFF;
}
static uint8_t read_system(void) {
    // Bit 5 of port 1 becomes bit 7, and bit 5 of port 4 becomes bit 6. Both are inverted, so a
    // closed switch gives 1.
    return ~read_port(1) << 2 & 0x80 | ~read_port(4) << 1 & 0x40;
}
static uint8_t read_coins(void) {
    return ~read_port(1) >> 6 & 1 | ~read_port(4) >> 5 & 2;
}
static uint8_t read_analog(uint8_t channel) {
    // Eight channels share four result registers, and this bit selects the half. Channel 5 is read
    // from FFF1 with the bit clear.
    REGISTER(0xFFCA) = channel < 4 ? 0x40 : 0;
    return REGISTER(0xFFF0 + (channel & 3));
}
// Outputs are active low and in reverse order: bits 7 to 5 go to bits 1 to 3 of the first
// register, bits 4 to 2 to the same bits of the second. For example, 80 gives 0C and 0E.
static void set_outputs(uint8_t outputs) {
    uint8_t first = 0, second = 0, bit;
    for (bit = 0; bit < 3; ++bit) {
        if (!(outputs >> (7 - bit) & 1)) first |= 2 << bit;
        if (!(outputs >> (4 - bit) & 1)) second |= 2 << bit;
    }
    REGISTER(0xFFCB) = first;
    REGISTER(0xFFCC) = second;
}

#else

__sfr __at(0x00) port0;
__sfr __at(0x01) port1;
__sfr __at(0x02) port2;
__sfr __at(0x03) port3;
__sfr __at(0x04) port4;
__sfr __at(0x06) port6;
__sfr __at(0x08) directions;
__sfr __at(0x0F) analog;
__sfr __at(0x10) uart_data;
__sfr __at(0x11) uart_high;
__sfr __at(0x13) uart_control;
__sfr __at(0x15) uart_status;
__sfr __at(0x90) line_control;

// Both players share port 6, four bits each. The entries of 16 hide the other player's bits, and
// for the second player also the zeros shifted in from above, which would look like closed
// switches.
static const Row rows[2][2] = {
    {{1, 0, {15, 14, 13, 12, 11, 10, 9, 8}}, {6, 0, {7, 6, 5, 4, 16, 16, 16, 16}}},
    {{2, 0, {15, 14, 13, 12, 11, 10, 9, 8}}, {6, 4, {7, 6, 5, 4, 16, 16, 16, 16}}}};

// The address of an __sfr is fixed when compiling, so the port is chosen by comparing. Any number
// but 1 and 2 reads port 6.
static uint8_t read_port(uint8_t port) {
    return port == 1 ? port1 : port == 2 ? port2 : port6;
}
static void start_board(void) {
    port3 = port4 = 0xFF;
    directions = 0xC7;
    // While bit 7 of the control register is set, the next two writes set the baud rate divisor,
    // here 8. Writing 3 ends this and selects 8 data bits, so the order matters.
    uart_control = 0x80;
    uart_data = 8;
    uart_high = 0;
    uart_control = 3;
}
static uint8_t has_byte(void) {
    return uart_status & 1;
}
static uint8_t take_byte(void) {
    return uart_data;
}
static void send_byte(uint8_t byte) {
    // Waits until the transmitter can take a byte, so it returns while the byte is still being
    // sent.
    while (!(uart_status & 0x20)) {
    }
    uart_data = byte;
}
static void set_sense(uint8_t on) {
    line_control = on ? 2 : 0;
}
static uint8_t read_system(void) {
    return ~port0 << 1 & 0x80 | ~port0 >> 1 & 0x40;
}
static uint8_t read_coins(void) {
    return ~port0 >> 4 & 3;
}
static uint8_t read_analog(uint8_t channel) {
    uint8_t value;
    // The write starts again at channel 0, and each read gives the next channel. Channel 2
    // therefore takes three reads, of which the last one counts.
    analog = 0;
    do value = analog;
    while (channel--);
    return value;
}
static void set_outputs(uint8_t outputs) {
    uint8_t first = 0, bit;
    // Reverses and inverts: output bit 7 goes to bit 2 of port 3, and output bit 2 to bit 7.
    for (bit = 2; bit < 8; ++bit)
        if (!(outputs >> (9 - bit) & 1)) first |= 1 << bit;
    port3 = first;
    port4 = (outputs & 1 ? 0 : 2) | (outputs & 2 ? 0 : 1);
}

#endif

// --- The protocol

static uint8_t address, coins[2], coins_before;
static uint8_t packet[40], reply[60], sum;

// Coins are counted only here, while waiting for a byte. A coin counts once, when its switch
// changes from open to closed, however long it stays closed.
static uint8_t next_byte(void) {
    while (!has_byte()) {
        const uint8_t now = read_coins();
        if (now & ~coins_before & 1) ++coins[0];
        if (now & ~coins_before & 2) ++coins[1];
        coins_before = now;
    }
    return take_byte();
}
static uint8_t next_plain_byte(void) {
    const uint8_t byte = next_byte();
    // D0 announces a byte that was sent one lower: D0 CF means D0, and D0 DF means E0.
    return byte == 0xD0 ? next_byte() + 1 : byte;
}
static void send_plain_byte(uint8_t byte) {
    // The sum covers the byte's real value, before it is escaped.
    sum += byte;
    if (byte == 0xD0 || byte == 0xE0) {
        send_byte(0xD0);
        --byte;
    }
    send_byte(byte);
}

static uint16_t player_switches(uint8_t player) {
    uint16_t word = 0;
    uint8_t row, bit;
    for (row = 0; row < 2; ++row) {
        const Row* const r = &rows[player][row];
        const uint8_t levels = read_port(r->port) >> r->first;
        for (bit = 0; bit < 8; ++bit)
            if (r->switches[bit] < 16 && !(levels >> bit & 1)) word |= (uint16_t)1 << r->switches[bit];
    }
    return word;
}

// Runs the commands in packet and returns the size of the reply: a status, then for each command a
// 1 and its data. The command 20 2 2 gives 1, 1, the system byte and two words, 7 bytes in all.
static uint8_t run_commands(uint8_t length) {
    uint8_t at = 0, size = 1, i;
    reply[0] = 1;
    while (at < length) {
        const uint8_t command = packet[at++];
        reply[size++] = 1;
        if (command == 0xF1) {
            address = packet[at++];
            set_sense(1);
        } else if (command == 0x20) {
            reply[size++] = read_system();
            for (i = 0; i < packet[at]; ++i) {
                const uint16_t word = player_switches(i);
                reply[size++] = word >> 8;
                reply[size++] = (uint8_t)word;
            }
            at += 2;
        } else if (command == 0x21) {
            for (i = 0; i < packet[at]; ++i) {
                reply[size++] = 0;
                reply[size++] = coins[i];
            }
            ++at;
        } else if (command == 0x22) {
            for (i = 0; i < packet[at]; ++i) {
                reply[size++] = read_analog(i);
                reply[size++] = 0;
            }
            ++at;
        } else if (command == 0x32) {
            set_outputs(packet[at + 1]);
            // Skips all the output bytes, though only the first one is used.
            at += packet[at] + 1;
        }
    }
    return size;
}

void main(void) {
    uint8_t node, length, size, i;
    address = 0xFF;
    coins[0] = coins[1] = coins_before = 0;
    start_board();
    set_sense(0);
    for (;;) {
        // An E0 within a packet is sent escaped, so a plain E0 can only be the start of a packet.
        while (next_byte() != 0xE0) {
        }
        sum = node = next_plain_byte();
        // The length counts the data and the sum, so the data is one byte shorter.
        sum += length = next_plain_byte();
        for (i = 0; i < length - 1; ++i) sum += packet[i] = next_plain_byte();
        if (next_plain_byte() != sum) continue;
        if (packet[0] == 0xF0) {
            address = 0xFF;
            set_sense(0);
        } else if (node == address || packet[0] == 0xF1) {
            size = run_commands(length - 1);
            send_byte(0xE0);
            // The sum starts after the E0, which it does not cover.
            sum = 0;
            send_plain_byte(0);
            send_plain_byte(size + 1);
            for (i = 0; i < size; ++i) send_plain_byte(reply[i]);
            send_plain_byte(sum);
        }
    }
}
