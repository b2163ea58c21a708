/*
 * Hands the 68000 step tests to the shared comparison with public vectors.
 */
#include "tools/step_tests/comparison.h"
#include "tools/step_tests/m68000.h"

namespace ivra {
namespace {

TEST(M68000Steps, AgreeWithPublicVectors) {
    expect_steps_agree(m68000_step_tests, 10000);
}

}  // namespace
}  // namespace ivra
