// Measures how fast programs run on the emulated SH-4. For comparison, the same programs also run in
// qemu-sh4, and directly on this computer.
#include <sys/resource.h>
#include <unistd.h>

#include <cmath>
#include <filesystem>

#include "tools/guest/programs.h"
#include "tools/guest/sh4.h"

namespace ivra {
namespace {

// Builds each guest program for three targets, times it in four ways and prints a row for it, then
// prints mean ratios for the integer and the floating-point programs. main() creates the temporary
// folder before bench() builds anything, and removes it whether bench() succeeds or fails.
// compare() keeps the fastest Run of each way, and Comparison turns these into ratios. Results are
// stored in the order of `programs`, which print_means() depends on.
struct Program {
    std::string name;
    unsigned rounds;
    bool floating_point = false;
};
const Program programs[] = {
    {"sieve", 200}, {"crc", 400},      {"sort", 250},          {"matrix", 300},
    {"copy", 2500}, {"dispatch", 250}, {"floats", 5000, true},
};
// The interpreter runs an eighth of the rounds, for example 200 / 8 = 25 for sieve and 250 / 8 =
// 31 for sort. Its rate is still comparable because it counts instructions per second. Its output
// is not, so same_output() leaves it out.
constexpr unsigned fewer_rounds_interpreted = 8;
constexpr int turns = 8;

struct Run {
    std::string output;
    // Infinity makes the first measured run replace this empty one.
    double seconds = INFINITY;
    uint64_t instructions = 0;

    double rate() const { return static_cast<double>(instructions) / seconds / 1e6; }
};

const std::filesystem::path folder =
    std::filesystem::temp_directory_path() / ("ivra-bench-sh4-" + std::to_string(getpid()));

std::string built(const Program& program, const std::string& target) {
    return folder / (program.name + "-" + target);
}

// Prints the reason and returns false if a compiler is missing.
bool build(const Program& program) {
    for (const std::string target : {"host", "sh4-linux", "sh4"}) {
        if (build_guest(target, program.name, built(program, target)) != 0) return false;
    }
    return true;
}

// User plus system time of the children that have ended and been waited for. The sum only grows,
// so run_beside() takes the difference around one command. A child that is still running would be
// missing from it.
double seconds_of_children() {
    rusage usage;
    getrusage(RUSAGE_CHILDREN, &usage);
    const auto seconds = [](const timeval& time) {
        return static_cast<double>(time.tv_sec) + static_cast<double>(time.tv_usec) * 1e-6;
    };
    return seconds(usage.ru_utime) + seconds(usage.ru_stime);
}

Run run_beside(const std::string& command) {
    const double start = seconds_of_children();
    const std::string output = run_command(command).output;
    return {output, seconds_of_children() - start};
}

Run run_on_core(const Program& program, unsigned count, bool translate) {
    // `arguments` points into this string and print appends to the local `output`, so both stay in
    // scope until the run is over.
    std::string rounds = std::to_string(count);
    char* const arguments[] = {rounds.data()};
    auto guest = Guest::load(sh4_guest_map, built(program, "sh4"), arguments);
    std::string output;
    guest->print = [&](char c) { output += c; };
    const GuestRun run = Sh4GuestBoard(*guest, {.translate = translate}).run();
    return {output, run.seconds, run.instructions};
}

struct Comparison {
    Run host, qemu, translated, interpreted;

    double times_faster_than_qemu() const { return qemu.seconds / translated.seconds; }
    double times_slower_than_host() const { return translated.seconds / host.seconds; }
    bool same_output() const { return host.output == qemu.output && host.output == translated.output; }
};

// Runs the program in four ways, and repeats this several times. For each way, returns the fastest run,
// because other work on this computer can only make a run slower.
Comparison compare(const Program& program) {
    Comparison best;
    const auto keep_faster = [](Run& run, Run next) {
        if (next.seconds < run.seconds) run = std::move(next);
    };
    const std::string rounds = " " + std::to_string(program.rounds);
    for (int i = 0; i < turns; ++i) {
        keep_faster(best.host, run_beside(shell_word(built(program, "host")) + rounds));
        keep_faster(best.qemu, run_beside("qemu-sh4 " + shell_word(built(program, "sh4-linux")) + rounds));
        keep_faster(best.translated, run_on_core(program, program.rounds, true));
        keep_faster(best.interpreted, run_on_core(program, program.rounds / fewer_rounds_interpreted, false));
    }
    return best;
}

// Prints geometric means by averaging logarithms: ratios of 2 and 8 give exp((ln 2 + ln 8) / 2) =
// 4. all[i] must belong to programs[i], and a group without any program would divide zero by zero.
void print_means(const char* name, bool floating_point, const std::vector<Comparison>& all) {
    double faster = 0, slower = 0, count = 0;
    for (size_t i = 0; i < all.size(); ++i) {
        if (programs[i].floating_point != floating_point) continue;
        faster += std::log(all[i].times_faster_than_qemu());
        slower += std::log(all[i].times_slower_than_host());
        ++count;
    }
    std::printf("%-32s %10.2f %14.2f\n", name, std::exp(faster / count), std::exp(slower / count));
}

int bench() {
    std::printf(
        "           million instructions   times faster   times slower\n"
        "program    translated interpreted than qemu-sh4  than the host\n");
    std::vector<Comparison> all;
    for (const Program& program : programs) {
        if (!build(program)) return 1;
        // This reference is valid only until the next emplace_back(), which may move the elements.
        const Comparison& c = all.emplace_back(compare(program));
        std::printf("%-10s %10.0f %10.0f %10.2f %14.2f%s\n", program.name.c_str(), c.translated.rate(),
                    c.interpreted.rate(), c.times_faster_than_qemu(), c.times_slower_than_host(),
                    c.same_output() ? "" : "  THE RESULTS DIFFER");
        std::fflush(stdout);
    }
    print_means("integers", false, all);
    print_means("floats", true, all);
    return 0;
}

}  // namespace
}  // namespace ivra

int main() {
    std::filesystem::create_directory(ivra::folder);
    const int status = ivra::bench();
    std::filesystem::remove_all(ivra::folder);
    return status;
}
