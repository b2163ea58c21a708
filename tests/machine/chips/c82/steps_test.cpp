#include "tools/step_tests_c82.h"

#include "tools/step_comparison.h"

namespace ivra {
namespace {

TEST(C82Steps, AgreeWithASecondModel) {
    expect_steps_agree(c82_step_tests, 10800);
}

}  // namespace
}  // namespace ivra
