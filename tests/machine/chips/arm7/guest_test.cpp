#include "tools/guest_arm7.h"
#include "tools/guest_comparison.h"

namespace ivra {
namespace {

TEST(Arm7Guest, CompiledProgramsRunAsOnQemu) {
    expect_guests_run_as_on_qemu(arm7_guest_map, "arm7", "qemu-arm",
                                 {"copy", "dispatch", "fields", "numbers", "sort"},
                                 [](Guest& guest) { return Arm7GuestBoard(guest).run(); });
}

}  // namespace
}  // namespace ivra
