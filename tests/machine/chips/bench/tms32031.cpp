#include "machine/chips/tms32031/tms32031.h"

#include <algorithm>
#include <iterator>
#include <vector>

#include "machine/chips/bench/bench.h"

namespace ivra {

// Rotates the points of a scene, divides them by their distance and sends them to the video hardware, like
// the program of a Gaelco 3D board.
BenchResult bench_tms32031() {
    constexpr uint32_t program[] = {
        0x08700040,  //         ldi   0x40,dp
        0x08280100,  // again:  ldi   @0x100,ar0
        0x082A0101,  //         ldi   @0x101,ar2
        0x08340102,  //         ldi   @0x102,sp
        0x08710002,  //         ldi   2,ir0
        0x087B003F,  //         ldi   63,rc
        0x64400024,  //         rptb  last
        0x08290103,  //         ldi   @0x103,ar1
        0x7200001D,  //         callu row
        0x07040002,  //         ldf   r2,r4
        0x7200001B,  //         callu row
        0x07050002,  //         ldf   r2,r5
        0x72000019,  //         callu row
        0x02680003,  //         addi  3,ar0
        0x07000002,  //         ldf   r2,r0
        0x6A080013,  //         ble   behind
        0x0FA00000,  //         pushf r0          ; roughly 1 / r0
        0x0E210000,  //         pop   r1
        0x03E1FFE8,  //         ash   -24,r1
        0x0D810001,  //         not   r1,r1
        0x03E10018,  //         ash   24,r1
        0x0F210000,  //         push  r1
        0x0EA10000,  //         popf  r1
        0x24830100,  //         mpyf3 r0,r1,r3    ; refine it twice
        0x19631000,  //         subrf 2.0,r3
        0x0A010003,  //         mpyf  r3,r1
        0x24830100,  //         mpyf3 r0,r1,r3
        0x19631000,  //         subrf 2.0,r3
        0x0A010003,  //         mpyf  r3,r1
        0x0A040001,  //         mpyf  r1,r4
        0x0A050001,  //         mpyf  r1,r5
        0x05040004,  //         fix   r4,r4
        0x1544C200,  //         sti   r4,*ar2
        0x05050005,  //         fix   r5,r5
        0x1545C200,  //         sti   r5,*ar2
        0x0C800000,  // behind: nop
        0x08670000,  // last:   ldi   0,r7
        0x6A00FFDB,  //         bu    again
        0x24E02120,  // row:    mpyf3 *ar0++(1),*ar1++(1),r0
        0x24E12120,  //         mpyf3 *ar0++(1),*ar1++(1),r1
        0x80082168,  //         mpyf3 *ar0--(ir0),*ar1++(1),r0 || addf3 r0,r1,r2
        0x20820200,  //         addf3 r0,r2,r2
        0x20C20221,  //         addf3 *ar1++(1),r2,r2
        0x78800000,  //         retsu
    };
    constexpr uint32_t points = 0x809800, matrix = 0x809A00, stack = 0x809F00, video = 0xC00000;

    struct Board : Tms32031Bus {
        uint32_t read(uint32_t) override { return 0; }
        void write(uint32_t, uint32_t value) override { sent = value; }
        void end_list(uint32_t) override {}
        uint32_t sent = 0;
    } board;
    std::vector<uint32_t> rom(0x200);
    std::copy(std::begin(program), std::end(program), rom.begin());
    const uint32_t addresses[] = {points, video, stack, matrix};
    std::copy(std::begin(addresses), std::end(addresses), rom.begin() + 0x100);
    constexpr uint8_t reset_vector[] = {0, 0, 0x40, 0};
    Tms32031 core(board, reset_vector);
    core.map_rom(0x400000, rom);
    for (uint32_t i = 0; i < 192; ++i)
        core.write(points + i, ieee_to_tms(static_cast<float>((i * 2654435761u >> 8) % 2000) - 1000.0f));
    for (uint32_t i = 0; i < 12; ++i)
        core.write(matrix + i, ieee_to_tms(i % 5 == 0 ? 0.8f : 0.1f * i - 0.6f));

    constexpr double clock = 30'000'000;
    const double reached = fastest_run([&] {
        const uint64_t start = core.cycles();
        core.run_until(start + static_cast<uint64_t>(clock / 50));
        return core.cycles() - start;
    });
    return {"TMS32031", reached, clock};
}

}  // namespace ivra
