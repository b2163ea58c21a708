// How fast the processors run beside the boards they come from. Each has a file here with a function
//
//     BenchResult bench_NAME();
//
// that runs a program of its own, and a place in main_bench-chips.cpp.
#pragma once

#include <algorithm>
#include <chrono>
#include <cstdint>

namespace ivra {

struct BenchResult {
    const char* processor;
    double reached;  // emulated cycles in a second of this computer
    double clock;    // of the board's chip, in Hz
};

// `run` emulates some milliseconds and tells how many cycles they were. The fastest of many runs counts: what
// else this computer does can only make one slower.
template <class Run>
double fastest_run(Run run, std::chrono::milliseconds time = std::chrono::seconds(1)) {
    using Seconds = std::chrono::duration<double>;
    const auto now = std::chrono::steady_clock::now;
    double fastest = 0;
    for (const auto end = now() + time; now() < end;) {
        const auto start = now();
        const uint64_t cycles = run();
        fastest = std::max(fastest, static_cast<double>(cycles) / Seconds(now() - start).count());
    }
    return fastest;
}

}  // namespace ivra
