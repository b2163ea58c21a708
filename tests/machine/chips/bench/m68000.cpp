#include <array>
#include <iterator>

#include "base/bytes.h"
#include "machine/chips/bench/bench.h"
#include "machine/chips/m68000/m68000.h"

namespace ivra {

// Copies a list, adds up its values and looks up a limit, like the main program of a game.
BenchResult bench_m68000() {
    constexpr uint16_t program[] = {
        0x0000, 0x8000, 0x0000, 0x0008,  //        initial SP and PC
        0x41F8, 0x7000,                  // again: lea 0x7000.w,a0
        0x43F9, 0x0000, 0x9000,          //        lea 0x9000,a1
        0x7E1F,                          //        moveq #31,d7
        0x2018,                          // copy:  move.l (a0)+,d0
        0x22C0,                          //        move.l d0,(a1)+
        0x51CF, 0xFFFA,                  //        dbf d7,copy
        0x41F9, 0x0000, 0x9000,          //        lea 0x9000,a0
        0x7200,                          //        moveq #0,d1
        0x7E3F,                          //        moveq #63,d7
        0x3018,                          // sum:   move.w (a0)+,d0
        0xD240,                          //        add.w d0,d1
        0xE359,                          //        rol.w #1,d1
        0x0800, 0x0003,                  //        btst #3,d0
        0x6702,                          //        beq.s even
        0x5241,                          //        addq.w #1,d1
        0x51CF, 0xFFF0,                  // even:  dbf d7,sum
        0x33C1, 0x0000, 0x9100,          //        move.w d1,0x9100
        0x6100, 0x0004,                  //        bsr limit
        0x60C4,                          //        bra again
        0x48E7, 0x3820,                  // limit: movem.l d2-d4/a2,-(sp)
        0x3439, 0x0000, 0x9100,          //        move.w 0x9100,d2
        0xC5FC, 0x1234,                  //        muls #0x1234,d2
        0xE082,                          //        asr.l #8,d2
        0x45F9, 0x0000, 0x9200,          //        lea 0x9200,a2
        0x7807,                          //        moveq #7,d4
        0xC841,                          //        and.w d1,d4
        0xD844,                          //        add.w d4,d4
        0x3632, 0x4004,                  //        move.w 4(a2,d4.w),d3
        0xB642,                          //        cmp.w d2,d3
        0x6C04,                          //        bge keep
        0x3582, 0x4004,                  //        move.w d2,4(a2,d4.w)
        0x4CDF, 0x041C,                  // keep:  movem.l (sp)+,d2-d4/a2
        0x4E75,                          //        rts
    };

    struct Board : M68000Bus {
        uint16_t read16(uint32_t address, M68000FunctionCode) override {
            return load_be<uint16_t>(&memory[address & 0xFFFF]);
        }
        uint8_t read8(uint32_t address, M68000FunctionCode) override { return memory[address & 0xFFFF]; }
        void write16(uint32_t address, uint16_t value, M68000FunctionCode) override {
            store_be<uint16_t>(&memory[address & 0xFFFF], value);
        }
        void write8(uint32_t address, uint8_t value, M68000FunctionCode) override {
            memory[address & 0xFFFF] = value;
        }
        std::array<uint8_t, 0x10000> memory{};
    } board;
    for (size_t i = 0; i < std::size(program); ++i) store_be<uint16_t>(&board.memory[2 * i], program[i]);
    for (unsigned i = 0; i < 128; ++i) board.memory[0x7000 + i] = static_cast<uint8_t>(i * i * 37);
    M68000Core core(board);
    core.reset();

    constexpr double clock = 15'000'000;
    const double reached = fastest_run([&] { return core.run(clock / 50); });
    return {"68000", reached, clock};
}

}  // namespace ivra
