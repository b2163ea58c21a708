// Runs a static ELF program on an emulated processor: run-guest PROCESSOR FILE [OPTION...] [ARGUMENT...]
#include "base/fatal.h"
#include "tools/guest/arm7.h"
#include "tools/guest/m68020.h"
#include "tools/guest/sh4.h"

namespace ivra {
namespace {

// `options` ends with a blank unless it is empty, because usage() puts "[ARGUMENT...]" right
// behind it. `name` must be a whole string literal, since usage() prints it up to its terminating
// zero.
struct Processor {
    std::string_view name;
    const char* options;
    std::optional<GuestRun> (*run)(const std::string& file, std::span<char* const> options_and_arguments);
};

constexpr Processor processors[] = {
    {"arm7", "[--interpret] [--no-idle-skip] ", run_arm7_guest},
    {"m68020", "", run_m68020_guest},
    {"sh4", "[--interpret] [--no-idle-skip] ", run_sh4_guest},
};

int usage() {
    for (const auto& processor : processors) {
        std::fprintf(stderr, "usage: run-guest %s FILE %s[ARGUMENT...]\n", processor.name.data(),
                     processor.options);
    }
    return 2;
}

int run_guest(std::span<char* const> arguments) {
    if (arguments.size() < 3) return usage();
    const auto processor = std::ranges::find(processors, arguments[1], &Processor::name);
    if (processor == std::end(processors)) return usage();

    // Brings out what the program has printed so far, which may still wait in the buffer when a
    // fatal error strikes.
    set_fatal_hook([](const char*) { std::fflush(stdout); });
    const auto run = processor->run(arguments[2], arguments.subspan(3));
    if (!run) return 2;
    // Goes to stderr to keep the program's own output apart. For example, 50,000,000 instructions
    // in 0.5 seconds give 100.0.
    std::fprintf(stderr, "%llu cycles, %.3f seconds, %.1f million instructions a second\n",
                 static_cast<unsigned long long>(run->cycles), run->seconds,
                 static_cast<double>(run->instructions) / run->seconds / 1e6);
    // The program's exit status becomes that of run-guest, so a 2 can also come from the program.
    return run->status;
}

}  // namespace
}  // namespace ivra

int main(int count, char** arguments) {
    return ivra::run_guest({arguments, static_cast<size_t>(count)});
}
