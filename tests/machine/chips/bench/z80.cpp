#include <algorithm>
#include <array>

#include "machine/chips/bench/bench.h"
#include "machine/chips/z80/z80.h"

namespace ivra {

// Copies a packet, adds a checksum and sends it byte by byte, like the program of an I/O board.
BenchResult bench_z80() {
    constexpr uint8_t program[] = {
        0x31, 0x00, 0x70,        //         ld sp,0x7000
        0x21, 0x00, 0x80,        // again:  ld hl,0x8000
        0x11, 0x00, 0x90,        //         ld de,0x9000
        0x01, 0x20, 0x00,        //         ld bc,32
        0xED, 0xB0,              //         ldir
        0xDD, 0x21, 0x00, 0x90,  //         ld ix,0x9000
        0x06, 0x20,              //         ld b,32
        0xAF,                    //         xor a
        0xDD, 0x86, 0x00,        // sum:    add a,(ix+0)
        0xDD, 0x23,              //         inc ix
        0x10, 0xF9,              //         djnz sum
        0x32, 0x20, 0x90,        //         ld (0x9020),a
        0x21, 0x00, 0x90,        //         ld hl,0x9000
        0x06, 0x21,              //         ld b,33
        0xDB, 0x15,              // send:   in a,(0x15)
        0xCB, 0x6F,              //         bit 5,a
        0x28, 0xFA,              //         jr z,send
        0x7E,                    //         ld a,(hl)
        0xCD, 0x35, 0x00,        //         call escape
        0xD3, 0x10,              //         out (0x10),a
        0x23,                    //         inc hl
        0x10, 0xF1,              //         djnz send
        0x18, 0xCE,              //         jr again
        0xFE, 0xE0,              // escape: cp 0xe0
        0x28, 0x03,              //         jr z,marked
        0xFE, 0xD0,              //         cp 0xd0
        0xC0,                    //         ret nz
        0x3D,                    // marked: dec a
        0xC9,                    //         ret
    };

    struct Board : Z80Bus {
        uint8_t read(uint16_t address) override { return memory[address]; }
        void write(uint16_t address, uint8_t value) override { memory[address] = value; }
        uint8_t io_read(uint16_t) override { return 0x20; }  // ready to send
        void io_write(uint16_t, uint8_t) override {}
        uint8_t acknowledge() override { return 0xFF; }
        std::array<uint8_t, 0x10000> memory{};
    } board;
    std::ranges::copy(program, board.memory.begin());
    Z80Core core(board);

    constexpr double clock = 16'000'000;
    const double reached = fastest_run([&] {
        uint64_t cycles = 0;
        while (cycles < clock / 50) cycles += core.step();
        return cycles;
    });
    return {"Z80", reached, clock};
}

}  // namespace ivra
