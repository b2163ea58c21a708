#include <algorithm>
#include <array>

#include "machine/chips/bench/bench.h"
#include "machine/chips/tlcs90/tlcs90.h"

namespace ivra {

// Reads switches, builds a report with a checksum, and sends the bytes, like the program of an I/O board.
BenchResult bench_tlcs90() {
    constexpr uint8_t program[] = {
        0x3E, 0x00, 0xFF,                    //         ld sp,#0xff00
        0x3C, 0x00, 0xFE,                    // again:  ld ix,#0xfe00
        0x3A, 0x5C, 0x00,                    //         ld hl,#ports
        0x30, 0x06,                          //         ld b,#6
        0xE2, 0x2B,                          // read:   ld e,(hl)
        0x32, 0xFF,                          //         ld d,#0xff
        0xE1, 0x2E,                          //         ld a,(de)
        0x6D, 0xFF,                          //         xor a,#0xff
        0x29,                                //         ld c,a
        0xF0, 0x10, 0x64,                    //         and a,16 (ix)
        0xEC, 0x26,                          //         ld 0 (ix),a
        0xF4, 0x10, 0x21,                    //         ld 16 (ix),c
        0x92,                                //         inc hl
        0x94,                                //         inc ix
        0x18, 0xEB,                          //         djnz read
        0x3A, 0x00, 0xFE,                    //         ld hl,#0xfe00
        0x39, 0x21, 0xFE,                    //         ld de,#0xfe21
        0x38, 0x06, 0x00,                    //         ld bc,#6
        0xFE, 0x59,                          //         ldir
        0x3A, 0x21, 0xFE,                    //         ld hl,#0xfe21
        0x30, 0x06,                          //         ld b,#6
        0xFE, 0x65,                          //         xor a,a
        0xE2, 0x60,                          // sum:    add a,(hl)
        0x92,                                //         inc hl
        0x18, 0xFB,                          //         djnz sum
        0xEA, 0x26,                          //         ld (hl),a
        0x3A, 0x21, 0xFE,                    //         ld hl,#0xfe21
        0x30, 0x07,                          //         ld b,#7
        0xAD, 0xEB,                          // send:   bit 5,(0xffeb)
        0xC6, 0xFC,                          //         jr z,send
        0xE2, 0x2E,                          //         ld a,(hl)
        0x1C, 0x52, 0x00,                    //         call escape
        0x2F, 0xE8,                          //         ld (0xffe8),a
        0x92,                                //         inc hl
        0x18, 0xF2,                          //         djnz send
        0x87, 0x80,                          //         inc (0xff80)
        0x07, 0x81,                          //         incx (0xff81)
        0xC8, 0xB1,                          //         jr again
        0x6F, 0xE0,                          // escape: cp a,#0xe0
        0xC6, 0x04,                          //         jr z,marked
        0x6F, 0xD0,                          //         cp a,#0xd0
        0xFE, 0xDE,                          //         ret nz
        0x8E,                                // marked: dec a
        0x1E,                                //         ret
        0xC0, 0xC2, 0xC4, 0xC6, 0xC8, 0xCA,  // ports:  .db 0xc0,0xc2,0xc4,0xc6,0xc8,0xca
    };

    struct Board : Tlcs90Bus {
        uint8_t read(uint16_t address) override { return memory[address]; }
        void write(uint16_t address, uint8_t value) override { memory[address] = value; }
        uint16_t acknowledge(bool) override { return 0; }
        std::array<uint8_t, 0x10000> memory{};
    } board;
    std::ranges::copy(program, board.memory.begin());
    board.memory[0xFFEB] = 0x20;  // ready to send
    Tlcs90Core core(board);

    constexpr double clock = 7'372'800;  // states per second
    const double reached = fastest_run([&] {
        uint64_t states = 0;
        while (states < clock / 50) states += core.step();
        return states;
    });
    return {"TLCS-90", reached, clock};
}

}  // namespace ivra
