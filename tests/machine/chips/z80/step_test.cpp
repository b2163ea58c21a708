#include <gtest/gtest.h>

#include "tools/step_tests_z80.h"

namespace ivra {
namespace {

TEST(Z80Steps, AgreeWithPublicVectors) {
    const std::filesystem::path folder = IVRA_SOURCE_DIR "/../shared/step-tests/z80";
    if (!std::filesystem::exists(folder)) GTEST_SKIP() << folder << " is not there";
    const StepSummary summary = run_step_folder(folder, ".json", run_z80_steps);
    EXPECT_EQ(summary.failed, 0u);
    EXPECT_GT(summary.passed, 23000u);
}

}  // namespace
}  // namespace ivra
