// Prints the speed of each emulated processor as a multiple of the real chip's speed. Uses only one core of
// this computer.
#include <cstdio>

#include "machine/chips/bench/adsp2115.cpp"
#include "machine/chips/bench/arm7.cpp"
#include "machine/chips/bench/c82_mp.cpp"
#include "machine/chips/bench/c82_pp.cpp"
#include "machine/chips/bench/m68000.cpp"
#include "machine/chips/bench/m68020.cpp"
#include "machine/chips/bench/pic16c71.cpp"
#include "machine/chips/bench/tlcs90.cpp"
#include "machine/chips/bench/tms32031.cpp"
#include "machine/chips/bench/z80.cpp"

int main() {
    using namespace ivra;
    constexpr BenchResult (*benches[])() = {
        bench_adsp2115, bench_arm7,     bench_arm7_interpreted, bench_c82_mp,   bench_c82_pp, bench_m68000,
        bench_m68020,   bench_pic16c71, bench_tlcs90,           bench_tms32031, bench_z80,
    };
    std::printf("%-13s %10s %10s %8s\n", "processor", "MHz", "board's", "factor");
    for (const auto bench : benches) {
        const BenchResult result = bench();
        std::printf("%-13s %10.1f %10.1f %8.1f\n", result.processor, result.reached / 1e6, result.clock / 1e6,
                    result.reached / result.clock);
    }
}
