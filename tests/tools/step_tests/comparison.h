// Public single-step vectors as a test of a processor.
#pragma once

#include <gtest/gtest.h>

#include "tools/step_tests/step_tests.h"

namespace ivra {

// Skips the test where the vectors are not there.
inline void expect_steps_agree(const StepTests& tests, unsigned least_passed) {
    const auto folder = std::filesystem::path(IVRA_SOURCE_DIR "/../shared/step-tests") / tests.processor;
    if (!std::filesystem::exists(folder)) GTEST_SKIP() << folder << " is not there";
    const StepSummary summary = run_step_folder(tests, folder);
    EXPECT_EQ(summary.failed, 0u);
    EXPECT_GE(summary.passed, least_passed);
}

}  // namespace ivra
