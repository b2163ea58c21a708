#include <algorithm>

#include "machine/chips/adsp2115/adsp2115.h"
#include "machine/chips/bench/bench.h"

namespace ivra {

// Mixes voices from the sound ROM and filters the result, like the program of a sound board.
BenchResult bench_adsp2115() {
    constexpr uint32_t program[] = {
        0x340004,  //           m0 = 0x0000
        0x340015,  //           m1 = 0x0001
        0x380015,  //           m5 = 0x0001
        0x378000,  // again:    i0 = 0x3800
        0x3C0085,  //           cntr = 0x0008
        0x1401AE,  //           do stored until ce
        0x600001,  // voice:    ax0 = dm(i0, m1)
        0x600041,  //           ay0 = dm(i0, m1)
        0x600061,  //           my0 = dm(i0, m1)
        0x600071,  //           my1 = dm(i0, m1)
        0x379001,  //           i1 = 0x3900
        0x26000F,  //           af = ay0
        0x3C0105,  //           cntr = 0x0010
        0x14018E,  //           do mixed until ce
        0x22700F,  // sample:   ar = ax0 + af
        0x26700F,  //           af = ax0 + af
        0x0F12FA,  //           sr = lshift ar by -6 (lo)
        0x0D042E,  //           i2 = sr0
        0x600028,  //           mx0 = dm(i2, m0)
        0x608054,  //           mr = mx0 * my0 (ss), ay1 = dm(i1, m0)
        0x226C0F,  //           ar = mr1 + ay1
        0x6888A5,  //           dm(i1, m1) = ar, mr = mx0 * my1 (ss)
        0x600054,  //           ay1 = dm(i1, m0)
        0x226C0F,  //           ar = mr1 + ay1
        0x6800A5,  // mixed:    dm(i1, m1) = ar
        0x1C01DF,  //           call keep
        0x000000,  // stored:   nop
        0x1C024F,  //           call filter
        0x18003F,  //           jump again
        0x37FFD6,  // keep:     m2 = 0x3ffd
        0x090002,  //           modify (i0, m2)
        0x22100F,  //           ar = af
        0x6800A1,  //           dm(i0, m1) = ar
        0x340026,  //           m2 = 0x0002
        0x090002,  //           modify (i0, m2)
        0x0A000F,  //           rts
        0x379001,  // filter:   i1 = 0x3900
        0x340209,  //           l1 = 0x0020
        0x380400,  //           i4 = taps
        0x380108,  //           l4 = 0x0010
        0x3C0205,  //           cntr = 0x0020
        0x14031E,  //           do filtered until ce
        0x3C00F5,  // output:   cntr = 0x000f
        0xE80015,  //           mx0 = dm(i1, m1), my0 = pm(i4, m5)
        0xE88015,  //           mr = mx0 * my0 (ss), mx0 = dm(i1, m1), my0 = pm(i4, m5)
        0x1402EE,  //           do tap until ce
        0xE90015,  // tap:      mr = mr + mx0 * my0 (ss), mx0 = dm(i1, m1), my0 = pm(i4, m5)
        0x20400F,  //           mr = mr + mx0 * my0 (rnd)
        0x050000,  //           if mv sat mr
        0x92000C,  // filtered: dm(0x2000) = mr1
        0x340009,  //           l1 = 0x0000
        0x0A000F,  //           rts
    };
    constexpr unsigned taps = 64;

    struct Board : Adsp2115Bus {
        uint16_t read_data(uint16_t address) override { return static_cast<uint16_t>(address * 2477); }
        void write_data(uint16_t, uint16_t value) override { output = value; }
        uint32_t read_program(uint16_t) override { return 0; }
        void write_program(uint16_t, uint32_t) override {}
        void control_written(unsigned, uint16_t) override {}
        void autobuffer(unsigned, uint16_t) override {}
        uint16_t receive(unsigned) override { return 0; }
        uint16_t output = 0;
    } board;
    Adsp2115 core(board);
    std::ranges::copy(program, core.program.begin());
    for (unsigned tap = 0; tap < 16; ++tap) core.program[taps + tap] = tap * (15 - tap) << 16;
    for (unsigned voice = 0; voice < 8; ++voice) {
        const auto step = static_cast<uint16_t>(64 + 5 * voice);
        const uint16_t state[] = {step, 0, 0x1000, 0x0800};  // step and position in the ROM, and two volumes
        std::ranges::copy(state, &core.data[4 * voice]);
    }

    constexpr double clock = 16'000'000;
    const double reached = fastest_run([&] {
        const uint64_t start = core.cycles();
        core.run(static_cast<uint64_t>(clock / 50));
        return core.cycles() - start;
    });
    return {"ADSP-2115", reached, clock};
}

}  // namespace ivra
