/*
 * Runs the Z80 core against public test vectors of single instructions.
 */
#include "tools/step_tests/comparison.h"
#include "tools/step_tests/z80.h"

namespace ivra {
namespace {

TEST(Z80Steps, AgreeWithPublicVectors) {
    expect_steps_agree(z80_step_tests, 23000);
}

}  // namespace
}  // namespace ivra
