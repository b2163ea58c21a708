#include "tools/guest/comparison.h"
#include "tools/guest/sh4.h"

namespace ivra {
namespace {

constexpr GuestOptions all_ways[] = {{}, {.translate = false}, {.skip_idle = false}, {false, false}};

void expect_as_on_qemu(std::initializer_list<const char*> programs, GuestOptions way) {
    expect_guests_run_as_on_qemu(sh4_guest_map, "sh4", "qemu-sh4", programs,
                                 [&](Guest& guest) { return Sh4GuestBoard(guest, way).run(); });
}

TEST(Sh4Guest, CompiledProgramsRunAsOnQemu) {
    expect_as_on_qemu({"copy", "dispatch", "fields", "floats", "numbers", "sort"}, {});
    expect_as_on_qemu({"floats", "numbers"}, {.translate = false});
}

// These programs run without an operating system and check their own results. Their exit status is 0, or the
// number of the check that failed.
TEST(Sh4Guest, ProgramsCheckThemselvesInEveryWay) {
    const TemporaryFolder folder;
    for (const std::string program : {"interrupts", "changing_code"}) {
        const std::string file = folder / program;
        const int built = build_guest("sh4", "sh4/" + program, file);
        if (built == no_compiler) GTEST_SKIP() << "the compiler is not installed";
        ASSERT_EQ(built, 0);
        std::optional<uint64_t> cycles;
        for (const GuestOptions& way : all_ways) {
            auto guest = Guest::load(sh4_guest_map, file, {});
            ASSERT_TRUE(guest);
            guest->print = [](char) {};
            const GuestRun run = Sh4GuestBoard(*guest, way).run();
            EXPECT_EQ(run.status, 0) << program;
            EXPECT_EQ(run.cycles, cycles.value_or(run.cycles)) << program;
            cycles = run.cycles;
        }
    }
}

}  // namespace
}  // namespace ivra
