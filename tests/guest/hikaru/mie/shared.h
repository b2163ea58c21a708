// The bytes that the MIE's program and the SH-4 share. They begin at SharedPlace in the MIE's memory.
#pragma once

enum {
    SharedPlace = 0xF000,

    // To ask for the controls, the SH-4 writes a new number to Asked. When Answered contains the same number,
    // everything below is up to date.
    Asked = 0,
    Answered,
    Lamps,  // the SH-4 writes the I/O board's first eight outputs here; output 1 is bit 7

    Boards,      // how many I/O boards answered
    LastStatus,  // 1 if the last answer was valid

    System,    // bit 7: the test switch
    Switches,  // 2 bytes for the first player; in the first byte, START is bit 7 and PUSH1 is bit 1
    Wheel = Switches + 2,  // 0 is left
    Coins,                 // number of coins inserted so far

    Identity,  // the I/O board's name, with a 0 at the end
    IdentityBytes = 100
};
