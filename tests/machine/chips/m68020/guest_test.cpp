/*
 * Runs four compiled programs on the 68020 guest board and expects them to behave as under
 * qemu-m68k.
 */
#include "tools/guest/comparison.h"
#include "tools/guest/m68020.h"

namespace ivra {
namespace {

TEST(M68020Guest, CompiledProgramsRunAsOnQemu) {
    expect_guests_run_as_on_qemu(m68020_guest_map, "m68020", "qemu-m68k",
                                 {"copy", "dispatch", "fields", "sort"},
                                 [](Guest& guest) { return M68020GuestBoard(guest).run(); });
}

}  // namespace
}  // namespace ivra
