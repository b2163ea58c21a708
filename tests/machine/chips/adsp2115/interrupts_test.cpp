/*
 * Checks when the core takes an interrupt, which one it takes first, and what it saves and
 * restores. A request made with pulse_interrupt() or through ifc waits in the latches until imask
 * lets it through; the core then jumps to the vector of the source. This costs no cycle, so run(0)
 * is enough to see it. Requests by level are the exception, as they last only for the next run.
 */
#include <gtest/gtest.h>

#include "machine/chips/adsp2115/adsp2115_machine.h"

namespace ivra {
namespace {

using namespace adsp2115;
using enum Adsp2115Interrupt;

constexpr uint8_t all = 0x3F, nesting = 0x10;
// The bits in imask and in the latches fall with urgency, from bit 5 for Irq2 to bit 0 for the
// timer, while the vectors rise from 0x0004 to 0x0018 in steps of 4.
constexpr Adsp2115Interrupt by_urgency[] = {Irq2,          Port0Transmit, Port0Receive,
                                            Port1Transmit, Port1Receive,  Timer};

TEST(Adsp2115Interrupts, AreTakenByUrgency) {
    Adsp2115Machine machine;
    Adsp2115Registers& regs = machine.core.regs;
    for (const Adsp2115Interrupt source : by_urgency) machine.core.pulse_interrupt(source);
    // Makes the interrupt lines work by edges. By level, their requests would be gone after the
    // first of the runs below.
    regs.icntl = 0x07;
    for (uint16_t vector = 0x0004; vector <= 0x0018; vector += 4) {
        // Without nesting, taking an interrupt clears the whole mask, so it has to be set again
        // for the next one.
        regs.status.imask = all;
        machine.core.run(0);
        EXPECT_EQ(regs.pc, vector);
        EXPECT_EQ(regs.status.imask, 0);
    }
    EXPECT_EQ(regs.latches, 0);
}

TEST(Adsp2115Interrupts, LeaveMoreUrgentOnesOnWhenTheyNest) {
    uint8_t left = 0;
    for (const Adsp2115Interrupt source : by_urgency) {
        Adsp2115Machine machine;
        machine.core.regs.status.imask = all;
        machine.core.regs.icntl = nesting;
        machine.core.pulse_interrupt(source);
        machine.core.run(0);
        EXPECT_EQ(machine.core.regs.status.imask, left);
        // The next source is less urgent, so it must leave this one enabled as well: 0, then 0x20,
        // then 0x30.
        left |= 1 << static_cast<unsigned>(source);
    }
}

TEST(Adsp2115Interrupts, AskByLevelOnlyUntilTheNextRun) {
    for (const Adsp2115Interrupt source : by_urgency)
        for (const bool edges : {false, true})
            for (const bool port : {false, true}) {
                SCOPED_TRACE(testing::Message() << static_cast<int>(source) << edges << port);
                Adsp2115Machine machine;
                machine.core.regs.icntl = edges ? 0x07 : 0;
                // This bit gives the pins to serial port 1. While it is clear, the two sources of
                // that port are interrupt lines and may work by level.
                machine.core.control[31] = port ? 1 << 10 : 0;
                machine.core.pulse_interrupt(source);
                // The request is still masked in this run, which uses up a request by level but
                // leaves a latched one waiting.
                machine.core.run(1);
                machine.execute(0x3C03F3);  // imask = 0x3f
                const bool is_line = source == Irq2                                      ? !edges
                                     : source == Port1Transmit || source == Port1Receive ? !edges && !port
                                                                                         : false;
                EXPECT_EQ(machine.core.regs.pc != 0x301, !is_line);
            }
}

TEST(Adsp2115Interrupts, ComeBackWithTheirStatus) {
    Adsp2115Machine machine{
        0x028000,  // idle
        0x400050,  // ax0 = 5
    };
    machine.put(0x0004, {
                            0x0C0030,  // ena sec_reg
                            0x400070,  // ax0 = 7
                            0x0A001F,  // rti
                        });
    Adsp2115Registers& regs = machine.core.regs;
    regs.status = {.mstat = mode_keep_av, .imask = 0x28, .astat = flag_av | flag_ac};
    const Adsp2115Registers::Status before = regs.status;
    machine.core.run(100);
    EXPECT_TRUE(regs.idle);
    EXPECT_EQ(machine.core.cycles(), 100u);
    machine.core.pulse_interrupt(Irq2);
    machine.core.pulse_interrupt(Port0Receive);
    machine.core.run(2);
    EXPECT_EQ(machine.r(reg_ax0), 7);
    // The rti restores the mask, and the waiting request is taken at once. The return address is
    // still 1, so ax0 = 5 has not run in between.
    machine.core.run(1);
    EXPECT_EQ(regs.pc, 0x000C) << "the one that waited comes next";
    EXPECT_EQ(regs.pc_stack.top(), 1u);
    EXPECT_EQ(regs.status_stack.top(), before);
    machine.put(0x000C, {0x0A001F});
    machine.core.run(2);
    EXPECT_EQ(machine.r(reg_ax0), 5);
    // The handler's 7 stayed in the second bank, because rti also restored mstat and with it the
    // first bank.
    EXPECT_EQ(regs.other_bank.r[reg_ax0], 7);
    EXPECT_EQ(regs.status, before);
}

TEST(Adsp2115Interrupts, MaskedOnesLetOthersPass) {
    Adsp2115Machine machine;
    machine.core.regs.icntl = 0x07;
    machine.core.regs.status.imask = 1 << static_cast<int>(Port1Transmit);
    machine.core.pulse_interrupt(Irq2);
    machine.core.pulse_interrupt(Port1Transmit);
    machine.core.run(0);
    EXPECT_EQ(machine.core.regs.pc, 0x0010);
}

TEST(Adsp2115Interrupts, CanBeAskedForAndForgottenByTheProgram) {
    Adsp2115Machine machine;
    machine.core.regs.icntl = 0x07;
    machine.core.write_register(3, reg_ifc, 0x0FC0);
    EXPECT_EQ(machine.core.regs.latches, 0x3E) << "the timer is not among them";
    // Bits 0 to 5 of ifc clear latches, while bits 6 to 11 set them: 0x3E without 0x2A leaves
    // 0x14.
    machine.core.write_register(3, reg_ifc, 0x002A);
    EXPECT_EQ(machine.core.regs.latches, 0x14);
    machine.execute(0x3C0103);  // imask = 0x10
    EXPECT_EQ(machine.core.regs.pc, 0x0008);
    EXPECT_EQ(machine.core.regs.pc_stack.top(), 0x301u);
}

}  // namespace
}  // namespace ivra
