#include "tools/step_tests/c82.h"

#include "tools/step_tests/comparison.h"

namespace ivra {
namespace {

TEST(C82Steps, AgreeWithASecondModel) {
    expect_steps_agree(c82_step_tests, 10800);
}

}  // namespace
}  // namespace ivra
