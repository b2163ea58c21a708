// The Hikaru's main board, as the programs of its two SH-4s see it.
//
// The SH-4s, called master and slave, start at address 0 of the same boot ROM. Each has its own 32 MB of RAM.
// They share only the command RAM and a few words for messages, which are called the box. Only the master can
// access the rest of the board.
//
// All addresses here lie in the SH-4s' uncached area, so that every access reaches the board at once.
#pragma once

#include <stdbool.h>
#include <stddef.h>
#include <stdint.h>

#define UNCACHED 0xA0000000u
#define WORD(address) (*(volatile uint32_t*)(UNCACHED | (address)))
#define HALF(address) (*(volatile uint16_t*)(UNCACHED | (address)))
#define BYTE(address) (*(volatile uint8_t*)(UNCACHED | (address)))

// --- Memories
#define RAM 0x0C000000u                // 32 MB; each SH-4 has its own
#define BACKUP_RAM 0x00C00000u         // 64 KB that keep their contents while the power is off
#define FRAMEBUFFER 0x1B000000u        // 8 MB
#define COMMAND_RAM 0x14000000u        // 4 MB; BOX takes the place of the first few bytes
#define SLAVE_COMMAND_RAM 0x10000000u  // the slave's address for the same memory

// --- The memory controller. Its first word is 0 if the master reads it, and all ones if the slave reads it.
#define IS_SLAVE 0x04000000u
#define BANK_OF_AREA_02 0x0400001Au  // this byte selects what the master sees in the 16 MB from 02000000 on
#define BANK_OF_AREA_03 0x0400001Bu
#define AREA_02 0x02000000u
#define AREA_03 0x03000000u
enum {
    BankTextureRam = 0x04,
    BankSound = 0x0C,
    BankOptionalSound = 0x0D,
    BankSlaveRam = 0x41,  // the upper half of the slave's RAM
};

// --- The box: a small memory for messages between the SH-4s, at the beginning of the command RAM.
#define BOX 0x14000000u
#define SLAVE_BOX 0x10000000u
enum { BoxRequest = 0x00, BoxDone = 0x08, BoxFirst = 0x0C, BoxSecond = 0x10, BoxThird = 0x14 };
