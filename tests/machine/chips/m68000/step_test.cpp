#include <gtest/gtest.h>

#include "tools/step_tests_m68000.h"

namespace ivra {
namespace {

TEST(M68000Steps, AgreeWithPublicVectors) {
    const std::filesystem::path folder = IVRA_SOURCE_DIR "/../shared/step-tests/m68000";
    if (!std::filesystem::exists(folder)) GTEST_SKIP() << folder << " is not there";
    const StepSummary summary = run_step_folder(folder, ".json.bin", run_m68000_steps);
    EXPECT_EQ(summary.failed, 0u);
    EXPECT_GT(summary.passed, 10000u);
}

}  // namespace
}  // namespace ivra
