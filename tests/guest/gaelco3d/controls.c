#include "controls.h"

#include "board.h"

Controls controls;

static void wait(int16_t rounds) {
    for (volatile int16_t left = rounds; left > 0; --left) {
    }
}

// The controls are connected to four serial lines. A line's first bit is ready before the first clock pulse.
// Each falling edge of the clock then brings the next bit.
//
// Most boards have an analog control on each line. On one board, lines 0 and 1 are connected to chips that
// measure kicks. Each chip sends a 1, three bytes, and another 1.
enum { KickBits = 24 };

static void read_lines(void) {
    uint32_t lines[4] = {0, 0, 0, 0};
    uint16_t now = 0;
    OUTPUT(ControlsClock) = 1;
    OUTPUT(ControlsStart) = 1;
    OUTPUT(ControlsStart) = 0;
    for (int16_t bit = 0; bit <= KickBits; ++bit) {
        now = SWITCHES(2) >> 12;
        for (int16_t line = 0; line < 4; ++line) lines[line] = lines[line] << 1 | (now >> line & 1);
        OUTPUT(ControlsClock) = 0;
        wait(bit == 0 ? 90 : 6);  // the chips may still be measuring
        if (bit == KickBits) now = SWITCHES(2) >> 12;
        OUTPUT(ControlsClock) = 1;
        wait(6);
    }
    controls.has_kick_chips = (now & 3) == 3;
    for (int16_t line = 0; line < 4; ++line) {
        const uint8_t* const bytes = (const uint8_t*)&lines[line];
        if (line < 2 && controls.has_kick_chips) {
            for (int16_t i = 0; i < 3; ++i) controls.kicks[1 - line][i] = bytes[1 + i];
            controls.analog[line] = 128;
        } else {
            controls.analog[line] = (uint8_t)(lines[line] >> (KickBits + 1 - 8));
        }
    }
}

void read_controls(void) {
    read_lines();
    for (int16_t word = 0; word < 4; ++word) controls.switches[word] = (uint16_t)~SWITCHES(word);
    controls.switches[2] = controls.switches[2] >> 8 & 0xF;
    controls.test = (controls.switches[2] & 8) != 0 || (controls.switches[3] & 0x200) != 0;
    controls.service = (controls.switches[2] & 4) != 0 || (controls.switches[3] & 0x100) != 0;
    controls.start = (controls.switches[0] & 1) != 0;
}
