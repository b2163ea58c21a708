// How fast guest programs run on the SH-4, beside qemu-sh4 and this computer's own build of the same code.
#include <sys/resource.h>

#include <cmath>
#include <filesystem>

#include "tools/guest_programs.h"
#include "tools/guest_sh4.h"

namespace ivra {
namespace {

struct Program {
    std::string name;
    std::string rounds;
    bool floating_point = false;
};
const Program programs[] = {
    {"sieve", "80"},  {"crc", "250"},      {"sort", "150"},          {"matrix", "120"},
    {"copy", "1500"}, {"dispatch", "120"}, {"floats", "1500", true},
};

struct Run {
    std::string output;
    double seconds;
    uint64_t instructions = 0;
};

const std::filesystem::path folder = std::filesystem::temp_directory_path() / "ivra-bench-sh4";

std::string built(const Program& program, const std::string& target) {
    return folder / (program.name + "-" + target);
}

// False, after a line that tells why, when a compiler is missing.
bool build(const Program& program) {
    for (const std::string target : {"host", "sh4-linux", "sh4"}) {
        if (build_guest(target, program.name, built(program, target)) != 0) return false;
    }
    return true;
}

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

Run run_on_core(const Program& program, bool translate) {
    std::string rounds = program.rounds;
    char* const arguments[] = {rounds.data()};
    auto guest = Guest::load(sh4_guest_map, built(program, "sh4"), arguments);
    std::string output;
    guest->print = [&](char c) { output += c; };
    const GuestRun run = Sh4GuestBoard(*guest, {.translate = translate}).run();
    return {output, run.seconds, run.instructions};
}

// The best of three runs of each, taken in turns. What else this computer does can only make one slower.
struct Times {
    double host = INFINITY, qemu = INFINITY, translated = INFINITY, interpreted = INFINITY;
    uint64_t instructions = 0;
    bool equal = true;
};

Times measure(const Program& program) {
    Times times;
    for (int i = 0; i < 3; ++i) {
        const Run host = run_beside(built(program, "host") + " " + program.rounds);
        const auto take = [&](double& best, const Run& run) {
            best = std::min(best, run.seconds);
            times.equal &= run.output == host.output;
        };
        take(times.host, host);
        take(times.qemu, run_beside("qemu-sh4 " + built(program, "sh4-linux") + " " + program.rounds));
        const Run translated = run_on_core(program, true);
        take(times.translated, translated);
        take(times.interpreted, run_on_core(program, false));
        times.instructions = translated.instructions;
    }
    return times;
}

void print_means(const char* name, bool floating_point, const std::vector<Times>& all) {
    double qemu = 0, host = 0, count = 0;
    for (size_t i = 0; i < all.size(); ++i) {
        if (programs[i].floating_point != floating_point) continue;
        qemu += std::log(all[i].qemu / all[i].translated);
        host += std::log(all[i].translated / all[i].host);
        ++count;
    }
    std::printf("%-10s %10s %10s %10.2f %10.2f\n", name, "", "", std::exp(qemu / count),
                std::exp(host / count));
}

int bench() {
    std::filesystem::create_directories(folder);
    std::printf(
        "million instructions a second         times faster  times slower\n"
        "program    translated interpreted  than qemu-sh4 than the host\n");
    std::vector<Times> all;
    for (const Program& program : programs) {
        if (!build(program)) return 1;
        const Times times = all.emplace_back(measure(program));
        const double millions = static_cast<double>(times.instructions) / 1e6;
        std::printf("%-10s %10.0f %10.0f %10.2f %10.2f%s\n", program.name.c_str(),
                    millions / times.translated, millions / times.interpreted, times.qemu / times.translated,
                    times.translated / times.host, times.equal ? "" : "  THE RESULTS DIFFER");
        std::fflush(stdout);
    }
    print_means("integers", false, all);
    print_means("floats", true, all);
    std::filesystem::remove_all(folder);
    return 0;
}

}  // namespace
}  // namespace ivra

int main() {
    return ivra::bench();
}
