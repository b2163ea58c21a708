#include <array>
#include <iterator>

#include "base/bytes.h"
#include "machine/chips/bench/bench.h"
#include "machine/chips/m68020/m68020.h"

namespace ivra {

// Goes through a list of points, updates a table of limits and reports each point, like a game's main
// program.
BenchResult bench_m68020() {
    constexpr uint16_t program[] = {
        0x0000, 0x8000, 0x0000, 0x0008,  //         initial SP and PC
        0x41F8, 0x6000,                  // again:  lea 0x6000,a0
        0x43F8, 0x7000,                  //         lea 0x7000,a1
        0x2611,                          //         move.l (a1),d3
        0x4C10, 0x3800,                  //         muls.l (a0),d3
        0x7E1F,                          //         moveq #31,d7
        0x4CD8, 0x0007,                  // point:  movem.l (a0)+,d0-d2
        0xD081,                          //         add.l d1,d0
        0xE880,                          //         asr.l #4,d0
        0x3800,                          //         move.w d0,d4
        0x0244, 0x003F,                  //         and.w #63,d4
        0x2A31, 0x4440,                  //         move.l (0x40,a1,d4.w*4),d5
        0xD485,                          //         add.l d5,d2
        0xB082,                          //         cmp.l d2,d0
        0x6C04,                          //         bge.s keep
        0x2382, 0x4440,                  //         move.l d2,(0x40,a1,d4.w*4)
        0x6106,                          // keep:   bsr.s send
        0x51CF, 0xFFE0,                  //         dbf d7,point
        0x60CC,                          //         bra.s again
        0x2F00,                          // send:   move.l d0,-(sp)
        0x4A78, 0x7800,                  //         tst.w 0x7800
        0x6708,                          //         beq.s sent
        0x31C0, 0x7802,                  //         move.w d0,0x7802
        0x5278, 0x7804,                  //         addq.w #1,0x7804
        0x201F,                          // sent:   move.l (sp)+,d0
        0x4E75,                          //         rts
    };

    struct Board : M68020Bus {
        uint8_t read8(uint32_t address) override { return memory[address & 0xFFFF]; }
        uint16_t read16(uint32_t address) override { return load_be<uint16_t>(&memory[address & 0xFFFF]); }
        uint32_t read32(uint32_t address) override { return load_be<uint32_t>(&memory[address & 0xFFFF]); }
        void write8(uint32_t address, uint8_t value) override { memory[address & 0xFFFF] = value; }
        void write16(uint32_t address, uint16_t value) override {
            store_be<uint16_t>(&memory[address & 0xFFFF], value);
        }
        void write32(uint32_t address, uint32_t value) override {
            store_be<uint32_t>(&memory[address & 0xFFFF], value);
        }
        std::array<uint8_t, 0x10000> memory{};
    } board;
    for (size_t i = 0; i < std::size(program); ++i) store_be<uint16_t>(&board.memory[2 * i], program[i]);
    for (unsigned i = 0; i < 384; ++i) board.memory[0x6000 + i] = static_cast<uint8_t>(i * i * 37);
    board.memory[0x7800] = 1;
    M68020Core core(board);
    core.reset();

    constexpr double clock = 25'000'000;
    const double reached = fastest_run([&] { return core.run(clock / 50); });
    return {"68020", reached, clock};
}

}  // namespace ivra
