// Measures how fast the emulated processors run, compared with the real processors on their boards.
//
// Each processor has its own file here with a function `BenchResult bench_NAME()`, which runs a test program.
// main_bench-chips.cpp calls all of these functions.
#pragma once

#include <algorithm>
#include <chrono>
#include <cstdint>
#include <ctime>

namespace ivra {

struct BenchResult {
    const char* processor;
    double reached;  // emulated cycles per second on this computer
    double clock;    // the clock of the chip on its board, in Hz
};

// Calls `run` many times and returns the cycles per second of the fastest call, because other programs can
// only slow a call down. `run` emulates some milliseconds and returns its cycles. Only this thread's
// processor time counts.
template <class Run>
double fastest_run(Run run, std::chrono::milliseconds time = std::chrono::seconds(1)) {
    const auto seconds_of_thread = [] {
        timespec now{};
        clock_gettime(CLOCK_THREAD_CPUTIME_ID, &now);
        return static_cast<double>(now.tv_sec) + static_cast<double>(now.tv_nsec) * 1e-9;
    };
    double fastest = 0;
    const auto now = std::chrono::steady_clock::now;
    for (const auto end = now() + time; now() < end;) {
        const double start = seconds_of_thread();
        const uint64_t cycles = run();
        fastest = std::max(fastest, static_cast<double>(cycles) / (seconds_of_thread() - start));
    }
    return fastest;
}

}  // namespace ivra
