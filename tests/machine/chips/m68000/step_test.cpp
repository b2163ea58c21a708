#include <gtest/gtest.h>

#include "machine/chips/m68000/step_vectors.h"

namespace ivra {
namespace {

TEST(M68000Steps, AgreeWithPublicVectors) {
    const std::filesystem::path folder = IVRA_SOURCE_DIR "/../shared/step-tests/m68000";
    if (!std::filesystem::exists(folder)) GTEST_SKIP() << "the vectors are not there: " << folder;
    unsigned passed = 0;
    for (const auto& file : std::filesystem::directory_iterator(folder)) {
        if (!file.path().string().ends_with(".json.bin")) continue;
        const auto summary = m68000_vectors::run_file(file);
        EXPECT_EQ(summary.failed, 0u) << file.path().filename() << ": " << summary.first_difference;
        passed += summary.passed;
    }
    EXPECT_GT(passed, 10000u);
}

}  // namespace
}  // namespace ivra
