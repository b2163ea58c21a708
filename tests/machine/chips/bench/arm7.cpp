#include "machine/chips/arm7/arm7.h"

#include <cstring>
#include <vector>

#include "machine/chips/bench/bench.h"

namespace ivra {

// Updates the volumes of 64 voices and writes them to the sound chip, like the program of a sound board. Each
// call of run() covers the time of one sound sample.
inline BenchResult bench_arm7(const char* name, bool translates) {
    constexpr uint32_t program[] = {
        0xE3A0D801,  //         mov   sp, #0x10000
        0xE3A04902,  //         mov   r4, #0x8000
        0xE3A05502,  //         mov   r5, #0x800000
        0xE3A06000,  // again:  mov   r6, #0
        0xE7940206,  // voice:  ldr   r0, [r4, r6, lsl #4]
        0xE3100001,  //         tst   r0, #1
        0x0A000002,  //         beq   next
        0xEB000005,  //         bl    mix
        0xE0853386,  //         add   r3, r5, r6, lsl #7
        0xE1C301B8,  //         strh  r0, [r3, #24]
        0xE2866001,  // next:   add   r6, r6, #1
        0xE3560040,  //         cmp   r6, #64
        0x3AFFFFF6,  //         blo   voice
        0xEAFFFFF4,  //         b     again
        0xE92D4030,  // mix:    stmfd sp!, {r4, r5, lr}
        0xE0844206,  //         add   r4, r4, r6, lsl #4
        0xE994000E,  //         ldmib r4, {r1, r2, r3}
        0xE08111C2,  //         add   r1, r1, r2, asr #3
        0xE1510003,  //         cmp   r1, r3
        0xC1A01003,  //         movgt r1, r3
        0xC3A02000,  //         movgt r2, #0
        0xE9840006,  //         stmib r4, {r1, r2}
        0xE5D45001,  //         ldrb  r5, [r4, #1]
        0xE0000591,  //         mul   r0, r1, r5
        0xE1A00420,  //         mov   r0, r0, lsr #8
        0xE8BD8030,  //         ldmfd sp!, {r4, r5, pc}
    };

    struct Board : Arm7Bus {
        uint8_t read8(uint32_t) override { return 0xFF; }
        uint16_t read16(uint32_t) override { return 0xFFFF; }
        uint32_t read32(uint32_t) override { return 0xFFFFFFFF; }
        void write8(uint32_t, uint8_t) override {}
        void write16(uint32_t, uint16_t value) override { written = value; }
        void write32(uint32_t, uint32_t) override {}
        uint64_t peek(uint32_t, uint32_t) override { return 0; }
        uint16_t written = 0;
    } board;
    std::vector<uint8_t> ram(0x200000);
    std::memcpy(ram.data(), program, sizeof program);
    for (uint32_t voice = 0; voice < 64; ++voice) {
        const uint32_t state[4] = {voice % 3, voice << 8, voice * 5, 0x7FFFFF};
        std::memcpy(&ram[0x8000 + voice * 16], state, sizeof state);
    }
    Arm7Core core(board);
    core.map_ram(ram, 0x800000);
    core.set_translation(translates);

    constexpr double clock = 22'579'200;
    const double reached = fastest_run([&] {
        uint64_t cycles = 0;
        for (int sample = 0; sample < 1000; ++sample) cycles += core.run(512);
        return cycles;
    });
    return {name, reached, clock};
}

BenchResult bench_arm7() {
    return bench_arm7("ARM7", true);
}
BenchResult bench_arm7_interpreted() {
    return bench_arm7("  interpreted", false);
}

}  // namespace ivra
