// The board as its main processor sees it.
#pragma once

#include <stdint.h>

#define PALETTE ((volatile uint16_t*)0x400000)  // 128 banks of 256 colours, each 0RRRRRGGGGGBBBBB
#define SHARED ((volatile uint16_t*)0xFE2000)   // the RAM shared with the geometry processor

#define SWITCHES(word) (*(volatile uint16_t*)(0x51000C + 0x10 * (word)))  // a 0 bit is a closed switch
#define SOUND_LATCH (*(volatile uint8_t*)0x510041)
#define SOUND_STATUS (*(volatile uint8_t*)0x510043)
#define WHEEL_MOTOR (*(volatile int16_t*)0x510044)
#define STATUS \
    (*(volatile uint16_t*)0x510100)  // bit 0: 0 if a byte from the other cabinet is waiting.
                                     // Bit 2: the EEPROM's output, inverted
#define VBLANK_SEEN (*(volatile uint8_t*)0x510101)
#define LINK_BYTE (*(volatile uint8_t*)0x510103)
#define LINK_SEND (*(volatile uint8_t*)0x510105)

// Two groups of registers with a single bit each.
#define LATCH(bit) (*(volatile uint8_t*)(0x510103 + 8 * (bit)))
#define OUTPUT(bit) (*(volatile uint8_t*)(0x510107 + 16 * (bit)))
enum { EepromData = 2, EepromClock, EepromSelect, GeometryRuns, GeometryLine };
enum { ControlsClock = 5, ControlsStart };  // the outputs for reading the controls
