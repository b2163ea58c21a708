// Whatever shortcuts a TMS320C82 takes, it does what the plain one does.
#include "machine/chips/c82/lockstep.h"

#include <gtest/gtest.h>

#include "machine/chips/c82/programs.h"
#include "machine/chips/c82/random_programs.h"

namespace ivra {
namespace {

constexpr C82::Shortcuts none{false, false, false}, all{};

// lockstep-c82 tries many more, and makes those smaller that differ.
TEST(C82Lockstep, RandomProgramsRunAsPlainOnes) {
    constexpr struct {
        C82RandomPrograms::Kind kind;
        const char* name;
        C82::Shortcuts shortcuts;
    } runs[] = {
        {C82RandomPrograms::Pps, "pps", {false, false, true}},
        {C82RandomPrograms::Mp, "mp", {false, true, false}},
        {C82RandomPrograms::All, "all", all},
        {C82RandomPrograms::Waiting, "waiting", all},
        {C82RandomPrograms::Waiting, "waiting", {true, false, false}},
    };
    testing::internal::CaptureStderr();
    for (const auto& run : runs) {
        C82Lockstep lockstep(run.shortcuts);
        for (uint64_t seed = 0; seed < 40; ++seed) {
            const LockstepDifference found = lockstep.run(C82RandomPrograms::make(run.kind, seed));
            EXPECT_EQ(found.text, "") << "lockstep-c82 " << run.name << " " << seed << " 1";
        }
    }
    testing::internal::GetCapturedStderr();
}

}  // namespace
}  // namespace ivra
