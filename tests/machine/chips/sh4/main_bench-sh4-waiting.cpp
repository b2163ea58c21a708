// Measures the cost of idle loops. For each loop, this prints how many seconds this computer needs to emulate
// one second of an SH-4 at 200 MHz. The SH-4 runs in short slices, as it does on a board.
#include <chrono>

#include "machine/chips/sh4/sh4_assembly.h"

namespace ivra {
namespace {

constexpr int32_t cycles_a_slice = 6305;
constexpr uint32_t slices = 200'000'000 / cycles_a_slice;

// R8 points to a flag in memory that is never set, R9 to a running timer, R10 to a device, R14 to memory.
struct Loop {
    const char* name;
    std::string program;
    bool quiet = false, repeatable = false;
};
const Loop loops[] = {
    {"a flag in memory", "mov.l @r8,r1; tst r1,r1; bt loop"},
    {"a device", "mov.l @r10,r1; tst r1,r1; bt loop"},
    {"a quiet device", "mov.l @r10,r1; tst r1,r1; bt loop", true},
    {"a repeatable device", "mov.l @r10,r1; tst r1,r1; bt loop", true, true},
    {"a timer", "mov.l @r9,r1; cmp/hs r12,r1; bt loop"},
    {"one subroutine three times a round",
     "bsr 0x10; nop; bsr 0xc; nop; bsr 0x8; nop; bra loop; nop; "
     "sts.l pr,@-r15; mov.l @r8,r1; lds.l @r15+,pr; rts; nop"},
    {"a flag, in 150 instructions", repeat("mov.l @r8,r1; add #1,r1; ", 74) + "bra loop; nop"},
    {"a flag, in 400 instructions", repeat("mov.l @r8,r1; add #1,r1; ", 199) + "bra loop; nop"},
    {"a delay", "mov #1,r5; shll16 r5; dt r5; bf 0xfffffffe; bra loop; nop"},
    {"short delays around a flag",
     "mov #100,r5; dt r5; bf 0xfffffffe; mov.l @r8,r1; tst r1,r1; bt loop; bra loop; nop"},
    {"nothing: it computes", "add #1,r1; xor r1,r2; rotl r2; mov.l r2,@r14; add r2,r3; bra loop; nop"},
    {"nothing, in 200 instructions",
     repeat("add r12,r1; xor r1,r2; rotl r2; mov.l r2,@r14; ", 50) + "bra loop; nop"},
};

void measure(const Loop& loop) {
    Sh4Machine machine;
    Sh4Core& core = machine.core;
    machine.keep_accesses = false;
    load_program(machine, loop.program);
    core.set_translation(true);
    core.mark_quiet(Sh4Machine::device, 0x1000, loop.quiet);
    core.mark_repeatable(Sh4Machine::device, 0x1000, loop.repeatable);
    core.write(0xFFD80004, 1, 1);
    core.regs.r[8] = Sh4Machine::ram + 0x10000;
    core.regs.r[9] = 0xFFD8000C;
    core.regs.r[10] = Sh4Machine::device;
    core.regs.r[12] = 0x12345;
    core.regs.r[14] = Sh4Machine::ram + 0x11000;
    core.regs.r[15] = Sh4Machine::ram + 0x12000;
    const auto start = std::chrono::steady_clock::now();
    for (uint32_t slice = 0; slice < slices; ++slice) core.run(cycles_a_slice);
    const std::chrono::duration<double> taken = std::chrono::steady_clock::now() - start;
    const double skipped = static_cast<double>(core.statistics().cycles_skipped);
    std::printf("%-36s %8.3f %8.0f %%\n", loop.name, taken.count(),
                100 * skipped / static_cast<double>(core.time()));
}

}  // namespace
}  // namespace ivra

int main() {
    std::printf("a loop that waits for                  seconds  skipped\n");
    for (const ivra::Loop& loop : ivra::loops) ivra::measure(loop);
}
