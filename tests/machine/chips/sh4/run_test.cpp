// The run loop: slices, interrupts, sleep and the board's hook, and a comparison with single steps.
#include <gtest/gtest.h>

#include "machine/chips/sh4/scripted_machine.h"

namespace ivra {
namespace {

// Short programs in raw instruction words check how the core's run() spends a slice of cycles. The
// tests put code in RAM, set registers, run one or more slices, and then look at registers, time()
// or the recorded bus accesses. Callbacks on device accesses raise an interrupt pin, end the run
// or check the clock in the middle of a slice. Interrupt handlers lie at ram + 0x8600, which is
// the machine's VBR plus 0x600. The last test uses random programs instead, and compares run()
// with step().
constexpr uint32_t ram = Sh4Machine::ram;
constexpr uint16_t nop = 0x0009, add_1_to_r1 = 0x7101, bra_to_itself = 0xAFFE;

TEST(Sh4Run, SliceEndsAtTheFirstBoundary) {
    Sh4Machine machine;
    machine.put(ram, {add_1_to_r1, 0xAFFD, add_1_to_r1});  // 3 cycles per round; BRA's step includes its slot
    auto& core = machine.core;
    EXPECT_EQ(core.run(0), 0u);
    EXPECT_EQ(core.run(2), 2u);  // BRA takes the slice's last cycle, but its delay slot still runs
    EXPECT_EQ(core.regs.r[1], 2u);
    EXPECT_EQ(core.regs.pc, ram);
    EXPECT_EQ(core.time(), 2u);
    EXPECT_EQ(core.run(1), 1u);  // runs nothing, because the delay slot has already used this cycle
    EXPECT_EQ(core.regs.r[1], 2u);
    EXPECT_EQ(core.run(1), 1u);
    EXPECT_EQ(core.regs.r[1], 3u);
    // The total is now 30004 cycles. That is 10001 rounds with two additions each, and one cycle
    // of the next round, so R1 is 20002 + 1.
    EXPECT_EQ(core.run(30000), 30000u);
    EXPECT_EQ(core.regs.r[1], 20003u);
}

TEST(Sh4Run, HeldCoreLetsTimePass) {
    Sh4Machine machine({.master = false});
    // A core that is not the master starts held. run() still uses up the slice, so time() advances
    // although PC stays where it is.
    EXPECT_EQ(machine.core.run(1000), 1000u);
    EXPECT_EQ(machine.core.time(), 1000u);
    EXPECT_EQ(machine.core.regs.pc, ram);
    machine.put(ram, {add_1_to_r1});
    machine.core.set_run_state(Sh4Core::RunState::Running);
    machine.core.run(1);
    EXPECT_EQ(machine.core.regs.r[1], 1u);
}

TEST(Sh4Run, InterruptsAreTakenBetweenSteps) {
    constexpr uint16_t store_r1_at_r9 = 0x2912;
    // IRL pin 0 has priority 13, which must be above the mask. So 13 blocks it, while 12 and 0 let
    // it through. The round with 0 also marks the device quiet, and must still take the interrupt
    // at once.
    for (const uint32_t imask : {13u, 12u, 0u}) {
        Sh4Machine machine;
        auto& core = machine.core;
        core.mark_quiet(Sh4Machine::device, 0x1000, imask == 0);
        core.write(0xFFD00000, 2, 0x0080);
        machine.put(ram, {add_1_to_r1, store_r1_at_r9, add_1_to_r1, add_1_to_r1, bra_to_itself, nop});
        machine.put(ram + 0x8600, {bra_to_itself, nop});
        // The pin rises during the store, in the middle of a slice. The core must notice it before
        // the next instruction, so SPC is ram + 4 and only the first ADD has run.
        machine.on_write = [&](uint32_t, uint64_t) { core.onchip.set_irl_pin(0, true); };
        core.regs.r[9] = Sh4Machine::device;
        core.set_status(sh4::sr_md | imask << 4 | 1);
        core.run(100);
        const bool taken = imask < 13;
        // Taking the interrupt sets SR.RB, which swaps R0 to R7 with the other bank. The program's
        // R1 is then in bank[1].
        EXPECT_EQ(taken ? core.regs.bank[1] : core.regs.r[1], taken ? 1u : 3u);
        EXPECT_EQ(core.regs.pc, taken ? ram + 0x8600 : ram + 8);
        if (!taken) continue;
        EXPECT_EQ(core.regs.spc, ram + 4);
        EXPECT_EQ(core.regs.ssr, sh4::sr_md | imask << 4 | 1);
        EXPECT_EQ(core.regs.status(), sh4::sr_md | sh4::sr_rb | sh4::sr_bl | imask << 4 | 1);
        EXPECT_EQ(core.regs.sgr, core.regs.r[15]);
        EXPECT_EQ(core.read(0xFF000028, 4), 0x240u);
    }
}

TEST(Sh4Run, OnlyAnAcceptableInterruptEndsSleep) {
    Sh4Machine machine;
    auto& core = machine.core;
    core.write(0xFFD00000, 2, 0x0080);
    machine.put(ram, {0x001B, add_1_to_r1});  // SLEEP
    machine.put(ram + 0x8600, {add_1_to_r1, bra_to_itself, nop});
    // The mask is 10. A pin with the same priority must leave the core asleep, and only a higher
    // one wakes it.
    core.set_status(sh4::sr_md | 0xA0);
    EXPECT_EQ(core.run(1000), 1000u);
    core.onchip.set_irl_pin(1, true);  // priority 10
    core.run(1000);
    EXPECT_EQ(core.run_state(), Sh4Core::RunState::Sleeping);
    core.onchip.set_irl_pin(0, true);  // priority 13
    // One cycle is enough to wake up, enter the handler and run its ADD. SPC points behind SLEEP,
    // at an ADD that has not run yet.
    core.run(1);
    EXPECT_EQ(core.run_state(), Sh4Core::RunState::Running);
    EXPECT_EQ(core.regs.spc, ram + 2);
    EXPECT_EQ(core.regs.r[1], 1u);
}

// SR.BL, which is set after a reset, does not block interrupts while the processor sleeps.
TEST(Sh4Run, SleepEndsWhileInterruptsAreBlocked) {
    for (const bool sleeps : {true, false}) {
        Sh4Machine machine;
        auto& core = machine.core;
        core.write(0xFFD00000, 2, 0x0080);
        machine.put(ram, {sleeps ? uint16_t{0x001B} : nop, bra_to_itself, nop});
        machine.put(ram + 0x8600, {bra_to_itself, nop});
        core.set_status(sh4::sr_md | sh4::sr_bl);
        core.run(1000);
        core.onchip.set_irl_pin(0, true);
        EXPECT_EQ(core.onchip.next_interrupt().has_value(), sleeps);
        core.run(1000);
        EXPECT_EQ(core.regs.pc, sleeps ? ram + 0x8600 : ram + 2);
        EXPECT_EQ(core.run_state(), Sh4Core::RunState::Running);
        // The pin is still raised, but the core is running again with SR.BL set.
        EXPECT_FALSE(core.onchip.next_interrupt()) << "blocked again";
    }
}

TEST(Sh4Run, TimerWakesASleeperOnTime) {
    Sh4Machine machine;
    auto& core = machine.core;
    machine.put(ram, {0x001B, nop});
    machine.put(ram + 0x8600, {0x2912, bra_to_itself, nop});
    // R9 is not banked, so the handler sees the same value after the switch of banks.
    core.regs.r[9] = Sh4Machine::device;
    core.write(0xFFD00004, 2, 0xF000);  // IPRA
    core.write(0xFFD80010, 2, 0x0020);  // TCR0: interrupt on underflow
    core.write(0xFFD8000C, 4, 9);
    core.write(0xFFD80004, 1, 1);
    const uint32_t period = core.onchip.timer_period(0);
    core.run(100000);
    ASSERT_EQ(machine.accesses.size(), 1u);
    // The timer needs nine periods to count from 9 to 0, and one more to underflow. The handler's
    // first instruction is the store, so its time is that of the wake-up.
    EXPECT_EQ(machine.accesses[0].time, 10 * period);
}

TEST(Sh4Run, EndsAfterTheStepThatWantsIt) {
    Sh4Machine machine;
    auto& core = machine.core;
    machine.put(ram, {add_1_to_r1, 0x2912, add_1_to_r1, bra_to_itself, nop});
    core.regs.r[9] = Sh4Machine::device;
    machine.on_write = [&](uint32_t, uint64_t) { core.end_run(); };
    // The ADD and the store take one cycle each. run() returns the cycles that it used, and the
    // next call goes on behind the store.
    EXPECT_EQ(core.run(1000000), 2u);
    EXPECT_EQ(core.regs.r[1], 1u);
    EXPECT_EQ(core.run(1000), 1000u);
    EXPECT_EQ(core.regs.r[1], 2u);
}

// cycles_left() must be exact during an access to a device. This also applies to translated code, which
// sometimes stops early to look for an idle loop.
TEST(Sh4Run, DevicesSeeTheExactCyclesLeft) {
    for (const bool translation : {false, true}) {
        Sh4Machine machine;
        auto& core = machine.core;
        core.set_translation(translation);
        machine.put(ram, {0x6192, add_1_to_r1, 0xAFFC, nop});  // MOV.L @R9,R1
        core.regs.r[9] = Sh4Machine::device;
        uint64_t end = 0;
        machine.on_read = [&](uint32_t, uint32_t) {
            EXPECT_EQ(core.time() + static_cast<uint64_t>(core.cycles_left()), end);
            return 0;
        };
        // The slice of 7 ends on BRA, whose delay slot runs one cycle too far. The next slice
        // therefore begins with a cycle already used, and the sum must still be exact.
        for (const int32_t cycles : {1000, 100000, 7, 6305}) {
            end += static_cast<uint32_t>(cycles);
            core.run(cycles);
        }
        // 107312 cycles at four per round give 26828 reads, so this bound shows that the loop
        // really ran.
        EXPECT_GT(machine.accesses.size(), 20000u);
    }
}

TEST(Sh4Run, HookIsCalledAtEveryArrival) {
    Sh4Machine machine;
    auto& core = machine.core;
    machine.put(ram, {nop, nop, add_1_to_r1, 0xAFFB, nop});  // five cycles per round
    unsigned calls = 0;
    machine.on_hook = [&] {
        EXPECT_EQ(core.regs.pc, ram + 4);
        // The hook comes before the instruction at its address, so R1 does not yet include this
        // round's ADD.
        EXPECT_EQ(core.regs.r[1], calls++);
    };
    core.run(10);  // decodes the code before there is a hook
    core.regs.r[1] = 0;
    core.set_hook(ram + 4);
    core.run(50);
    EXPECT_EQ(calls, 10u);
    core.set_hook({});
    core.run(50);
    EXPECT_EQ(calls, 10u);
}

TEST(Sh4Run, AgreesWithSingleStepsOnRandomPrograms) {
    Sh4Lockstep lockstep([](Sh4Core& core, int32_t cycles) { core.run(cycles); },
                         [](Sh4Core& core, int32_t cycles) {
                             for (int32_t i = 0; i < cycles; ++i) core.step();
                         });
    // A slice of n cycles is compared with n calls of step(). The times must match as well, so a
    // step has to count as one cycle even around delay slots.
    for (uint32_t seed = 1; seed <= 30; ++seed) lockstep.compare(seed, 500, 1000);
    EXPECT_LT(lockstep.ended, 3u);
    EXPECT_GT(lockstep.interrupts, 1000u);
}

}  // namespace
}  // namespace ivra
