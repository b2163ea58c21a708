// Tests for errors that can only come from skipping idle loops. For everything else, lockstep_test.cpp
// compares the chip with one that has no shortcuts.
#include "machine/chips/c82/idle_skip.h"

#include <gtest/gtest.h>

#include "machine/chips/c82/bare_board.h"
#include "machine/chips/c82/lockstep.h"
#include "machine/chips/c82/programs.h"

namespace ivra {
namespace {

using namespace c82_programs;

constexpr uint32_t mp_loop = memory_address, pp_loop = memory_address + 0x1000, flag = 0x8000;

void start_mp(C82& chip, std::span<const std::string> program) {
    assemble_mp(chip, mp_loop, program);
    chip.mp().jump(mp_loop);
    chip.mp().regs.r[20] = flag;
}

// The timer runs out in every cycle, because the program has not set the timer's scale. But the loop only
// waits for a frame, so it must be skipped anyway.
TEST(C82IdleSkip, TakesTheTimerForNoChange) {
    C82BareBoard board;
    const std::string program[] = {"rdcr r2, intpen", "bbz.a 11, r2, " + hex(mp_loop),
                                   "bsr.a r0, " + hex(mp_loop + 8)};
    start_mp(board.chip, program);
    board.chip.run_until(1000);
    EXPECT_TRUE(board.chip.mp().idle_skip().waits());
    EXPECT_GT(board.chip.mp().regs.timer_due, 990u);
    board.chip.begin_frame();
    board.chip.run_until(1010);
    EXPECT_EQ(board.chip.mp().regs.pc, mp_loop + 8);
}

// The timer runs out between two slices while all processors wait. They must notice it in the same cycle as
// processors without shortcuts.
TEST(C82IdleSkip, EndsWhenTheTimerRunsOut) {
    C82Lockstep lockstep({.waiting = true, .mp_translated = false, .pps_translated = false});
    for (uint32_t count = 1000; count < 1050; ++count) {
        const auto begin = [&](LockstepBoard& board) {
            const std::string tells[] = {"rdcr r2, intpen", "bbz.a 10, r2, " + hex(mp_loop),
                                         "st.w r2, [r20 + 0]", "bsr.a r0, " + hex(mp_loop + 12)};
            start_mp(board.chip, tells);
            board.chip.mp().regs.tscale = 1'000'000;
            board.chip.mp().regs.timer_due = board.chip.time() + count;
            const std::string counts[] = {
                "nop || ld.w d1, [a1 + 0]",          "nop",           "add d1, d1, 0",
                "jump " + hex(pp_loop) + " || if z", "nop",           "nop",
                "jump " + hex(pp_loop + 48),         "add d2, d2, 1", "add d2, d2, 1"};
            for (const unsigned n : {0, 1}) {
                assemble_pp(board.chip, pp_loop, counts);
                board.chip.pp(n).start(pp_loop);
                board.chip.pp(n).regs.r[1] = flag;
            }
        };
        const LockstepCase::Step steps[] = {{900, LockstepCase::Step::Nothing},
                                            {300, LockstepCase::Step::Nothing}};
        EXPECT_EQ(lockstep.run(begin, steps).text, "") << count;
        EXPECT_NE(lockstep.with_shortcuts().chip.pp(0).regs.r[c82_pp::d0 + 2], 0u) << count;
    }
}

// A processor notices by itself that its registers were changed between two runs.
TEST(C82IdleSkip, SeesChangedRegisters) {
    C82BareBoard board;
    const std::string of_mp[] = {"or r2, r3, r0", "bcnd.a eq0.w, r2, " + hex(mp_loop),
                                 "bsr.a r0, " + hex(mp_loop + 8)};
    const std::string of_pp[] = {"add d1, d2, 0",
                                 "jump " + hex(pp_loop) + " || if z",
                                 "nop",
                                 "nop",
                                 "jump " + hex(pp_loop + 32),
                                 "nop",
                                 "nop"};
    start_mp(board.chip, of_mp);
    assemble_pp(board.chip, pp_loop, of_pp);
    C82::Pp& pp = board.chip.pp(0);
    pp.start(pp_loop);
    board.chip.run_until(1000);
    EXPECT_TRUE(board.chip.mp().idle_skip().waits());
    EXPECT_TRUE(pp.idle_skip().waits());
    board.chip.mp().regs.r[3] = 1;
    pp.regs.r[c82_pp::d0 + 2] = 1;
    board.chip.run_until(1050);
    EXPECT_EQ(board.chip.mp().regs.pc, mp_loop + 8);
    EXPECT_GE(pp.regs.pc, pp_loop + 32);
}

}  // namespace
}  // namespace ivra
