#include <gtest/gtest.h>

#include "tools/step_tests_sh4.h"

namespace ivra {
namespace {

TEST(Sh4Steps, AgreeWithPublicVectors) {
    const std::filesystem::path folder = IVRA_SOURCE_DIR "/../shared/step-tests/sh4";
    if (!std::filesystem::exists(folder)) GTEST_SKIP() << folder << " is not there";
    const StepSummary summary = run_step_folder(folder, ".json.bin", run_sh4_steps);
    EXPECT_EQ(summary.failed, 0u);
    EXPECT_GT(summary.passed, 16000u);
}

}  // namespace
}  // namespace ivra
