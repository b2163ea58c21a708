/*
 * Copies a program into the MIE's memory, then exchanges single bytes with it. A new value in
 * `Asked` is a request, and an equal value in `Answered` means that the reply is there.
 * start_cabinet has to come first, since it puts the program there.
 */
#include "cabinet.h"

#include "mie/shared.h"
#include "numbers.h"

// The SH-4 sees a byte of the MIE's memory at every second address.
#define MIE_MEMORY(place) BYTE(0x00820000u + (uint32_t)(place)*2)
#define MIE_SHARED(place) MIE_MEMORY(SharedPlace + (place))
#define MIE_BUS HALF(0x01000000u)
enum { AskForBus = 0x100, BusIsBusy = 0x100, ProgramPlace = 0x8000, ProgramIsThere = 0xFFFF };

extern const uint8_t mie_program[], mie_program_end[];

void start_cabinet(void) {
    MIE_BUS = AskForBus;
    while (MIE_BUS & BusIsBusy) continue;
    const int size = mie_program_end - mie_program;
    for (int i = 0; i < size; ++i) MIE_MEMORY(ProgramPlace + i) = mie_program[i];
    // This mark follows the whole program and precedes the release of the bus, so the MIE can't
    // see it too early.
    MIE_MEMORY(ProgramIsThere) = 1;
    MIE_BUS = 0;
}

bool mie_has_answered(void) {
    return MIE_SHARED(Answered) == MIE_SHARED(Asked);
}

Controls read_controls(bool lamp) {
    static Controls controls;
    const uint8_t asked = MIE_SHARED(Asked);
    // While a request is still open, the caller gets the previous controls again.
    if (MIE_SHARED(Answered) != asked) return controls;
    const uint8_t system = MIE_SHARED(System), first = MIE_SHARED(Switches);
    controls.test = system >> 7 & 1;
    controls.start = first >> 7 & 1;
    controls.service = first >> 6 & 1;
    controls.paddle = first >> 1 & 1;
    controls.wheel = ((float)MIE_SHARED(Wheel) - 128) / 127;
    controls.coins = MIE_SHARED(Coins);
    MIE_SHARED(Lamps) = lamp ? 0x80 : 0;
    // The request comes after the lamp, so that it covers the new value. The count may wrap from
    // 255 to 0, as it is only compared for equality.
    MIE_SHARED(Asked) = (uint8_t)(asked + 1);
    return controls;
}

const char* io_board_name(void) {
    static char name[IdentityBytes];
    for (int i = 0; i < IdentityBytes - 1; ++i) name[i] = (char)MIE_SHARED(Identity + i);
    return name;
}
