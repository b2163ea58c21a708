// Tests a processor with public single-step test vectors.
#pragma once

#include <gtest/gtest.h>

#include "tools/step_tests/step_tests.h"

namespace ivra {

// The folder for a processor's test vectors. They do not come with Ivra, so this folder may be missing. The
// processor's header, such as sh4.h, describes their format.
inline std::filesystem::path step_test_folder(std::string_view processor) {
    return std::filesystem::path(IVRA_SOURCE_DIR "/../shared/step-tests") / processor;
}

// Skips the test if the vectors are missing.
inline void expect_steps_agree(const StepTests& tests, unsigned least_passed) {
    const auto folder = step_test_folder(tests.processor);
    if (!std::filesystem::exists(folder)) GTEST_SKIP() << folder << " is not there";
    const StepSummary summary = run_step_folder(tests, folder);
    EXPECT_EQ(summary.failed, 0u);
    EXPECT_GE(summary.passed, least_passed);
}

}  // namespace ivra
