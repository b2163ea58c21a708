// The timers count in step with the core's cycles.
#include <gtest/gtest.h>

#include "machine/chips/sh4/sh4_machine.h"

namespace ivra {
namespace {

// These tests set up timer 0 through its registers and let the core run for a known number of
// cycles. They then compare the count, the underflow flag or the time of an interrupt with values
// worked out by hand. By default the program is a branch to itself, so that only time passes. Some
// tests replace it, to read or write the counter from within a slice or to handle the interrupt.
constexpr uint32_t ram = Sh4Machine::ram;
constexpr uint32_t tstr = 0xFFD80004, tcor0 = 0xFFD80008, tcnt0 = 0xFFD8000C, tcr0 = 0xFFD80010;
constexpr uint16_t unf = 0x0100, unie = 0x0020;
constexpr uint16_t load_r4 = 0x6142, bra_to_itself = 0xAFFE, nop = 0x0009;

// Timer 0 counts every 16 cycles unless TCR says otherwise.
struct Machine : Sh4Machine {
    Machine() { put(ram, {bra_to_itself, nop}); }
    // The start bit is written last, so the timer begins with its constant, count and control
    // already in place.
    void start(uint32_t constant, uint32_t count, uint16_t control = 0) {
        core.write(tcor0, 4, constant);
        core.write(tcnt0, 4, count);
        core.write(tcr0, 2, control);
        core.write(tstr, 1, 1);
    }
    uint64_t count() { return core.read(tcnt0, 4); }
};

TEST(Sh4Timers, PeriodFollowsTheClocks) {
    struct {
        uint16_t frqcr, tcr;
        uint32_t period;
    } constexpr cases[] = {
        {0x0E0A, 0, 4 * 4},  {0x0E0A, 4, 4 * 1024}, {0x0E08, 0, 2 * 4},
        {0x0E13, 1, 6 * 16}, {0x0E14, 0, 8 * 4},    {0x0E4A, 2, 2 * 64},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << std::hex << c.frqcr << " " << c.tcr);
        Machine machine;
        machine.core.write(0xFFC00000, 2, c.frqcr);
        machine.core.write(tcr0, 2, c.tcr);
        EXPECT_EQ(machine.core.onchip.timer_period(0), c.period);
    }
    Machine machine;
    // Choosing such a clock is accepted as long as the timer stands still. The fatal error comes
    // only when the timer is started or runs.
    machine.core.write(tcr0, 2, 6);
    EXPECT_NE(fatal_text_of([&] {
                  machine.core.write(tstr, 1, 1);
                  machine.core.run(1);
              }).find("timer on the RTC or the external clock, not implemented (00000006)"),
              std::string::npos);
}

TEST(Sh4Timers, CountIsThatOfTheCycleThatReadsIt) {
    for (const uint32_t cycles : {15u, 16u, 47u, 48u, 100u}) {
        Machine machine;
        machine.start(1000, 1000);
        for (uint32_t i = 0; i < cycles; ++i) machine.put(ram + 2 * i, {nop});
        machine.put(ram + 2 * cycles, {load_r4, bra_to_itself, nop});
        machine.core.regs.r[4] = tcnt0;
        machine.core.run(200);
        // The load runs after `cycles` NOPs, in the middle of the slice. After 47 cycles two
        // periods have passed and it reads 998; after 48 it reads 997.
        EXPECT_EQ(machine.core.regs.r[1], 1000 - cycles / 16);
        EXPECT_EQ(machine.count(), 1000 - 200 / 16u);
    }
}

TEST(Sh4Timers, UnderflowGoesOnFromTheConstant) {
    Machine machine;
    machine.start(9, 2);
    // Five periods count 2, 1, 0, 9, 8, 7. A full round from 9 takes ten periods, so 25 periods
    // end on 7 as well. Asking for a later time does not move the timer, which still reads 2.
    EXPECT_EQ(machine.core.onchip.timer_count_at(0, 5 * 16), 7u);
    EXPECT_EQ(machine.core.onchip.timer_count_at(0, 25 * 16), 7u);
    EXPECT_EQ(machine.count(), 2u);
    machine.core.run(2 * 16);
    // The count is 0 now, but the flag is set only by the next period, when the timer goes on from
    // the constant.
    EXPECT_EQ(machine.core.read(tcr0, 2), 0u);
    machine.core.run(23 * 16);
    EXPECT_EQ(machine.count(), 7u);
    EXPECT_EQ(machine.core.read(tcr0, 2), unf);
    machine.core.write(tcr0, 2, 0);
    EXPECT_EQ(machine.core.read(tcr0, 2), 0u);
}

TEST(Sh4Timers, OnlyStartedTimersCount) {
    Machine machine;
    machine.core.write(tcnt0, 4, 50);
    machine.core.run(1000);
    EXPECT_EQ(machine.count(), 50u);
    machine.start(50, 50);
    machine.core.run(10 * 16);
    machine.core.write(tstr, 1, 0);
    machine.core.run(1000);
    EXPECT_EQ(machine.count(), 40u);
    machine.core.write(tstr, 1, 1);
    // The timer is running here, but setting the clock must not be taken for 5000000 cycles of
    // counting.
    machine.core.set_time(5000000);
    EXPECT_EQ(machine.count(), 40u) << "a new time is no time that passed";
}

TEST(Sh4Timers, InterruptAtTheUnderflow) {
    Machine machine;
    machine.put(ram + 0x8600, {load_r4, bra_to_itself, nop});
    machine.core.regs.r[4] = Sh4Machine::device;
    machine.core.write(0xFFD00004, 2, 0x1000);
    machine.start(1000, 3);
    // Half a period passes before the interrupt is enabled. Writing TCR must not begin the period
    // anew, or the interrupt would come later than cycle 64.
    machine.core.run(8);
    machine.core.write(tcr0, 2, unie);  // enables the interrupt while the timer counts
    machine.core.run(1000);
    ASSERT_EQ(machine.accesses.size(), 1u);
    EXPECT_EQ(machine.accesses[0].time, 4 * 16u);
    // After the underflow at period 4, the count restarts at 1000 and needs 1001 periods to
    // underflow again.
    EXPECT_EQ(machine.core.onchip.next_underflow(), (4 + 1001) * 16u);
}

TEST(Sh4Timers, ProgramThatStartsATimerIsInterruptedInTheSameRun) {
    Machine machine;
    machine.put(ram, {0x2452, bra_to_itself, nop});  // MOV.L R5,@R4
    machine.put(ram + 0x8600, {0x6163, bra_to_itself, nop});
    machine.core.write(0xFFD00004, 2, 0x1000);
    // With this count the underflow is 1600016 cycles away, far behind the end of the run. The
    // program's store of 1 brings it to about two periods, so the core has to work out its next
    // event again within the slice.
    machine.start(1000, 100000, unie);
    machine.core.regs.r[4] = tcnt0;
    machine.core.regs.r[5] = 1;
    machine.core.run(1000);
    EXPECT_EQ(machine.core.regs.pc, ram + 0x8602);
}

}  // namespace
}  // namespace ivra
