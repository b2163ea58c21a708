/*
 * Checks how the PIC16C71 core behaves over time: its timer, interrupts, analog converter, sleep
 * and the shortcuts it takes through waiting loops. The tests set registers directly and call
 * run_until with a cycle count, often once just before an event and once at it. run_until finishes
 * what it has begun, so the core may stop later than asked, and tests that depend on this compare
 * cycles() too. The last test runs a whole program on two cores and compares their complete
 * states.
 */
#include <gtest/gtest.h>

#include <random>

#include "base/state.h"
#include "machine/chips/pic16c71/converter_program.h"
#include "machine/chips/pic16c71/pic16c71_machine.h"

namespace ivra {
namespace {

// --- The timer

TEST(Pic16c71Timer, CountsWhatThePrescalerLetsThrough) {
    struct Case {
        uint8_t option;
        uint64_t cycles;  // from the write to TMR0 until it first counts
        uint64_t each;    // from one count to the next
    };
    // The write takes one cycle and holds the timer for two more, so the first count comes after 3
    // + each cycles: with option 0x03, 3 + 16 = 19. Bit 3 takes the prescaler away from the timer,
    // so 0x08 and 0x0F both count every cycle.
    for (const Case& c : {Case{0x08, 4, 1}, {0x0F, 4, 1}, {0x00, 5, 2}, {0x03, 19, 16}, {0x06, 131, 128}}) {
        Pic16c71Machine machine{0x0081};  // movwf tmr0
        Pic16c71Registers& regs = machine.core.regs;
        regs.option = c.option;
        regs.w = 0xFE;
        machine.core.run_until(c.cycles - 1);
        EXPECT_EQ(regs.tmr0, 0xFE) << int{c.option};
        machine.core.run_until(c.cycles);
        EXPECT_EQ(regs.tmr0, 0xFF) << int{c.option};
        machine.core.run_until(c.cycles + c.each - 1);
        EXPECT_EQ(regs.intcon, 0) << int{c.option};
        machine.core.run_until(c.cycles + c.each);
        EXPECT_EQ(regs.tmr0, 0) << int{c.option};
        EXPECT_EQ(regs.intcon, 0x04) << int{c.option};
    }
}

// The prescaler divides by 256 at first, so TMR0 is still 0 after 200 cycles. Applying the new
// rate to those cycles would make it jump, for example to 100 when dividing by 2.
TEST(Pic16c71Timer, DoesNotJumpWhenThePrescalerChanges) {
    for (const uint8_t option : {0x08, 0x00, 0x28}) {
        Pic16c71Machine machine;
        machine.put(200, {0x0081});  // movwf option
        Pic16c71Registers& regs = machine.core.regs;
        regs.status |= 0x20;
        regs.option = 0x07;
        regs.w = option;
        machine.core.run_until(201);
        EXPECT_LE(regs.tmr0, 1) << int{option};
    }
}

TEST(Pic16c71Timer, InterruptsTheProgram) {
    Pic16c71Machine machine;
    machine.put(4, {0x110B, 0x0009});  // bcf intcon,2; retfie
    Pic16c71Registers& regs = machine.core.regs;
    regs.pc = 0x20;
    regs.option = 0x08;
    regs.tmr0 = 0xFD;
    regs.intcon = 0xA0;
    // Three NOPs bring TMR0 from 0xFD to 0 and set its flag. Entering the interrupt takes two more
    // cycles, in which the timer counts on to 2, and clears bit 7 of INTCON until retfie sets it
    // again.
    machine.core.run_until(3);
    EXPECT_EQ(machine.core.cycles(), 5u);
    EXPECT_EQ(regs.pc, 4);
    EXPECT_EQ(regs.intcon, 0x24);
    EXPECT_EQ(regs.tmr0, 2);
    machine.steps(2);
    EXPECT_EQ(regs.pc, 0x23);
    EXPECT_EQ(regs.intcon, 0xA0);
}

// --- The converter

TEST(Pic16c71Converter, TakesItsTime) {
    // Bits 6 and 7 of ADCON0 select the clock and so the duration; bits 3 and 4 select the input.
    // 0x4D selects input 1, whose value is 0x21.
    for (const auto& [adcon0, cycles] : {std::pair{0x05, 6}, {0x4D, 21}, {0x95, 78}, {0xDD, 12}}) {
        Pic16c71Machine machine{0x0088};  // movwf adcon0
        Pic16c71Registers& regs = machine.core.regs;
        machine.core.analog_inputs = {0x10, 0x21, 0x32, 0x43};
        regs.w = static_cast<uint8_t>(adcon0);
        machine.core.run_until(static_cast<uint64_t>(cycles - 1));
        // The result must come from the voltage sampled earlier, not from the one present when the
        // conversion ends.
        machine.core.analog_inputs = {};
        EXPECT_EQ(regs.adcon0, adcon0);
        machine.steps(1);
        // At the end bit 2, which started the conversion, is cleared and bit 1 reports that it is
        // done.
        EXPECT_EQ(regs.adcon0, (adcon0 & ~4) | 2);
        EXPECT_EQ(regs.adres, 0x10 + 0x11 * (adcon0 >> 3 & 3));
    }
}

// The conversion would end at cycle 6, but the second instruction cancels it, so bit 1 stays
// clear.
TEST(Pic16c71Converter, StopsWhenToldTo) {
    Pic16c71Machine machine{0x0088, 0x1108};  // movwf adcon0; bcf adcon0,2
    machine.core.regs.w = 0x05;
    machine.core.run_until(100);
    EXPECT_EQ(machine.core.regs.adcon0, 0x01);
}

// --- Sleep

TEST(Pic16c71Sleep, EndsWhenTheConverterIsDone) {
    struct Case {
        const char* what;
        uint8_t adcon0, intcon;
        bool wakes;
        uint64_t cycles;
        uint16_t pc;
        uint8_t tmr0;  // the timer stops during sleep
    };
    // The conversion ends at cycle 12. The core then runs a NOP until 13, or enters the interrupt
    // until 14. 0x85 selects a clock that stops during sleep, so that conversion can't wake the
    // core.
    for (const Case& c : {Case{"without an interrupt", 0xC5, 0x40, true, 13, 3, 2},
                          {"with an interrupt", 0xC5, 0xC0, true, 14, 4, 3},
                          {"not enabled", 0xC5, 0x80, false, 1000, 2, 1},
                          {"without a clock", 0x85, 0x40, false, 1000, 2, 1}}) {
        Pic16c71Machine machine{0x0088, 0x0063};  // movwf adcon0; sleep
        Pic16c71Registers& regs = machine.core.regs;
        regs.option = 0x08;
        regs.intcon = c.intcon;
        regs.w = c.adcon0;
        machine.steps(2);
        EXPECT_EQ(regs.status, 0x10);
        machine.core.run_until(c.wakes ? 13 : 1000);
        EXPECT_EQ(regs.asleep, !c.wakes) << c.what;
        EXPECT_EQ(machine.core.cycles(), c.cycles) << c.what;
        EXPECT_EQ(regs.pc, c.pc) << c.what;
        EXPECT_EQ(regs.tmr0, c.tmr0) << c.what;
        // The bit is clear even in the rows where the core stays asleep.
        EXPECT_EQ(regs.adcon0 & 4, 0) << c.what;
    }
}

// --- Idle loops

TEST(Pic16c71Delay, IsOneStep) {
    Pic16c71Machine machine{0x0BA0, 0x2800};  // decfsz 0x20,f; goto 0
    machine.file(0x20) = 10;
    machine.core.run_until(1);
    // Nine rounds of decfsz and goto take 3 cycles each, and the last decfsz skips in 2: 27 + 2 =
    // 29.
    EXPECT_EQ(machine.core.cycles(), 29u);
    EXPECT_EQ(machine.file(0x20), 0);
    EXPECT_EQ(machine.core.regs.pc, 2);
}

// Runs the same program on two cores, with the same input. Only one core skips the loops in which the program
// waits.
TEST(Pic16c71WaitingLoops, SkippingChangesNothing) {
    std::mt19937 random(3);
    Pic16c71 fast(converter_program), slow(converter_program);
    fast.idle_address = pulse_wait;
    slow.skips_delays = false;
    uint64_t time = 0;
    for (int turn = 0; turn < 20000; ++turn) {
        const auto levels = static_cast<uint8_t>(random());
        const auto voltage = static_cast<uint8_t>(random());
        for (Pic16c71* pic : {&fast, &slow}) {
            pic->set_port_b(levels);
            pic->analog_inputs.fill(voltage);
        }
        time += random() % (random() % 8 == 0 ? 2000 : 60);
        fast.run_until(time);
        // The fast core may pass `time` by skipping a whole loop, so the slow one has to run to
        // where it really stopped.
        slow.run_until(fast.cycles());
        ASSERT_EQ(state_of(fast), state_of(slow)) << turn;
    }
    // This is register 0x0E, which the interrupt increments, so the comparison has covered
    // interrupts too.
    EXPECT_GT(fast.regs.general[2], 0);
}

}  // namespace
}  // namespace ivra
