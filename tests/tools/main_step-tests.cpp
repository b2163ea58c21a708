// Runs a processor against public single-step vectors: step-tests PROCESSOR FOLDER
#include "tools/step_tests_m68000.h"
#include "tools/step_tests_sh4.h"
#include "tools/step_tests_z80.h"

namespace ivra {
namespace {

// Looks up a processor by its name in a table, has run_step_folder apply that entry's run_file to
// the files in the folder, and prints the totals. The exit status is 0 if no case failed, 1 if one
// did, and 2 if the arguments are wrong.
struct Processor {
    std::string_view name;
    std::string_view ending;  // of the names of its files
    StepSummary (*run_file)(const std::filesystem::path&);
};

constexpr Processor processors[] = {
    {"sh4", ".json.bin", run_sh4_steps},
    {"z80", ".json", run_z80_steps},
    {"m68000", ".json.bin", run_m68000_steps},
};

int run(std::string_view name, const std::filesystem::path& folder) {
    const auto processor = std::ranges::find(processors, name, &Processor::name);
    if (processor == std::end(processors) || !std::filesystem::is_directory(folder)) {
        // An unknown name and a path that is no folder both end here, with one usage line for each
        // known processor.
        for (const Processor& known : processors)
            std::fprintf(stderr, "usage: step-tests %s FOLDER\n", known.name.data());
        return 2;
    }
    const StepSummary summary = run_step_folder(folder, processor->ending, processor->run_file);
    std::printf("%u passed, %u failed, %u skipped\n", summary.passed, summary.failed, summary.skipped);
    return summary.failed == 0 ? 0 : 1;
}

}  // namespace
}  // namespace ivra

int main(int count, char** arguments) {
    return count == 3 ? ivra::run(arguments[1], arguments[2]) : ivra::run("", "");
}
