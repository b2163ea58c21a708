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

// Returns how many cycles per second `run` can emulate. `run` emulates some milliseconds and returns the
// number of cycles. It is called many times, and only the fastest call matters, since other programs can slow
// a call down. Only this thread's processor time is measured.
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
