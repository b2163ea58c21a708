#include <bit>
#include <vector>

#include "base/bytes.h"
#include "machine/chips/bench/bench.h"
#include "machine/chips/c82/mp.h"
#include "machine/chips/c82/mp_assembler.h"

namespace ivra {

// Turns the points of a scene, divides them by their distance and stores them, while the other processors
// wait.
BenchResult bench_c82_mp() {
    struct Board : C82Bus {
        uint64_t advance(uint64_t) override { return C82::never; }
        uint64_t read(uint32_t, unsigned, uint64_t) override { return 0; }
        void write(uint32_t, unsigned, uint64_t, uint64_t) override {}
        void peripheral_read(uint32_t, uint64_t) override {}
        void peripheral_write(uint32_t, uint8_t, uint64_t) override {}
        void xpt_begun(unsigned, uint64_t) override {}
    } board;
    constexpr uint32_t memory_address = 0x40000000, points = 0x1000, matrix = 0x2000;
    constexpr const char* program[] = {
        "or r1, 0x40001000, r0",         // again: points
        "or r2, 0x40003000, r0",         // results
        "or r3, 64, r0",                 //
        "or r4, 0x40002000, r0",         // next: the matrix
        "or r5, 3, r0",                  //
        "ld.w r10, [r1 + 0]",            //
        "ld.w r11, [r1 + 4]",            //
        "ld.w r12, [r1 + 8]",            //
        "addu r1, 12, r1",               //
        "ld.w r6, [r4 + 0]",             // row, at 0x40000030
        "ld.w r7, [r4 + 4]",             //
        "ld.w r8, [r4 + 8]",             //
        "ld.w r9, [r4 + 12]",            //
        "fmpy.sss r6, r6, r10",          //
        "fmpy.sss r7, r7, r11",          //
        "fmpy.sss r8, r8, r12",          //
        "fadd.sss r6, r6, r7",           //
        "fadd.sss r8, r8, r9",           //
        "fadd.sss r6, r6, r8",           //
        "st.w r6, [r2 + 0]",             //
        "addu r2, 4, r2",                //
        "addu r5, -1, r5",               //
        "bcnd gt0.w, r5, 0x40000030",    //
        "addu r4, 16, r4",               //
        "ld.w r7, [r2 + -12]",           //
        "ld.w r8, [r2 + -8]",            //
        "fdiv.sss r7, r7, r6",           //
        "fdiv.sss r8, r8, r6",           //
        "fcvt.si0 r7, r7",               //
        "fcvt.si0 r8, r8",               //
        "rot6 r8, 16, 0, r8",            // up by 16
        "or r7, r8, r7",                 //
        "st.w r7, [r2 + -4]",            //
        "addu r3, -1, r3",               //
        "bcnd.a gt0.w, r3, 0x40000014",  // next
        "bsr.a r0, 0x40000000",          // again
    };
    std::vector<uint8_t> memory(1 << 20);
    uint32_t at = 0;
    for (const char* const instruction : program) {
        for (const uint32_t word : C82MpAssembler::assemble(instruction, memory_address + at)) {
            store_be<uint32_t>(&memory[at], word);
            at += 4;
        }
    }
    const auto put = [&](uint32_t place, float value) {
        store_be<uint32_t>(&memory[place], std::bit_cast<uint32_t>(value));
    };
    for (uint32_t i = 0; i < 192; ++i)
        put(points + 4 * i, static_cast<float>((i * 2654435761u >> 8) % 2000) - 1000.0f);
    for (uint32_t i = 0; i < 12; ++i)
        put(matrix + 4 * i, i % 5 == 0 ? 0.8f : 0.1f * static_cast<float>(i) - 0.6f);

    C82 chip(board);
    chip.map_ram(memory_address, memory);
    chip.mp().jump(memory_address);
    chip.mp().regs.ie = 1;  // switches floating point on
    constexpr uint64_t step = 200'000;
    const double reached = fastest_run([&] {
        chip.run_until(chip.time() + step);
        return step;
    });
    return {"C82 (MP)", reached, C82::clock_hz};
}

}  // namespace ivra
