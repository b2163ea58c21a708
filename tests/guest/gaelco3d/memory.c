#include "memory.h"

#include <stdbool.h>

#include "board.h"

enum { Read = 0x600, Write = 0x500, Allow = 0x4C0 };  // EEPROM commands, including the start bit

static void send_bits(uint16_t value, int16_t count) {
    while (count-- > 0) {
        LATCH(EepromData) = value >> count & 1;
        LATCH(EepromClock) = 1;
        LATCH(EepromClock) = 0;
    }
}
static void command(uint16_t bits) {
    LATCH(EepromSelect) = 1;
    send_bits(bits, 11);
}
static void finish(void) {
    LATCH(EepromSelect) = 0;
}

uint16_t read_word(uint16_t place) {
    uint16_t word = 0;
    command(Read | place);
    for (int16_t bit = 0; bit < 16; ++bit) {
        LATCH(EepromClock) = 1;
        word = (uint16_t)(word << 1 | (STATUS & 4 ? 0 : 1));
        LATCH(EepromClock) = 0;
    }
    finish();
    return word;
}

void write_word(uint16_t place, uint16_t value) {
    command(Allow);
    finish();
    command(Write | place);
    send_bits(value, 16);
    finish();
}

// --- The cabinet's number among linked cabinets. Each kind of board keeps this number in a different EEPROM
// word. Ivra writes the number there, but only if the settings around it are valid.

enum { Single = 232, Seat = 233 };  // the EEPROM words of boards with surf controls
// Boards with a woofer. Word 83 is the sum of words 0 to 82, and word 84 is the same sum with all bits
// inverted.
enum { Sum = 83, SumTurned = 84, SeatWord = 8 };
enum { Settings = 247, LastSetting = 255, Check = 246, SeatSetting = 248 };  // all other boards

void prepare_memory(void) {
    if ((read_word(StartsPlace) ^ read_word(StartsPlace + 1)) == 0xFFFF) return;
    for (uint16_t place = 0; place <= Sum; ++place) write_word(place, 0);
    write_word(SumTurned, 0xFFFF);
    write_word(Single, 1);
    write_word(Seat, 1);
    for (uint16_t place = Settings; place <= LastSetting; ++place) write_word(place, 0);
    write_word(Check, 0xFFFF);
    write_word(StartsPlace, 0);
    write_word(StartsPlace + 1, 0xFFFF);
}

uint16_t seat(void) {
    if (read_word(Single) == 0) return read_word(Seat);
    return read_word(SeatWord) | (read_word(SeatSetting) >> 8 & 7);
}
