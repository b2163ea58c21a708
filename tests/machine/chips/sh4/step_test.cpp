/*
 * Checks single steps of the core against publicly available test vectors.
 */
#include "tools/step_tests/comparison.h"
#include "tools/step_tests/sh4.h"

namespace ivra {
namespace {

TEST(Sh4Steps, AgreeWithPublicVectors) {
    expect_steps_agree(sh4_step_tests, 16000);
}

}  // namespace
}  // namespace ivra
