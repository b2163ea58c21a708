// Tests a processor with public single-step test vectors: step-tests PROCESSOR FOLDER
#include "tools/step_tests/c82.h"
#include "tools/step_tests/m68000.h"
#include "tools/step_tests/sh4.h"
#include "tools/step_tests/z80.h"

namespace ivra {
namespace {

// Selects the StepTests entry for the processor named on the command line, runs the folder's files
// through run_step_folder and prints the totals. The exit status is 0 without failures, 1 with
// some and 2 for wrong arguments. A further processor needs its header and an entry here.
constexpr StepTests processors[] = {sh4_step_tests, z80_step_tests, m68000_step_tests, c82_step_tests};

int run(std::string_view name, const std::filesystem::path& folder) {
    const auto tests = std::ranges::find(processors, name, &StepTests::processor);
    if (tests == std::end(processors) || !std::filesystem::is_directory(folder)) {
        // Lists every processor of the table.
        for (const StepTests& known : processors)
            std::fprintf(stderr, "usage: step-tests %s FOLDER\n", known.processor.data());
        return 2;
    }
    const StepSummary summary = run_step_folder(*tests, folder);
    std::printf("%u passed, %u failed, %u skipped\n", summary.passed, summary.failed, summary.skipped);
    return summary.failed == 0 ? 0 : 1;
}

}  // namespace
}  // namespace ivra

int main(int count, char** arguments) {
    return count == 3 ? ivra::run(arguments[1], arguments[2]) : ivra::run("", "");
}
