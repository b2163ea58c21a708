/*
 * Runs short programs on the TLCS-90 core and checks when an interrupt is taken, what it pushes
 * and what RETI restores. The programs start at 0x8000, and the stack grows down from there. A
 * test puts a handler's address in machine.interrupt, where it waits until the core asks with
 * interrupts enabled; taking it clears the field.
 */
#include <gtest/gtest.h>

#include "machine/chips/tlcs90/tlcs90_machine.h"

namespace ivra {
namespace {

using namespace tlcs90;

constexpr uint8_t nop = 0x00, halt = 0x01, di = 0x02, ei = 0x03, reti = 0x1F, swi = 0xFF;

TEST(Tlcs90Interrupts, SavePcAndFlagsAndReturnToThem) {
    Tlcs90Machine machine{halt, nop};
    machine.put(0x0028, {reti});
    Tlcs90Registers& regs = machine.core.regs;
    regs.af = 0x1200 | flag_i | flag_z;
    EXPECT_EQ(machine.steps(3), 4u + 2u + 2u);
    EXPECT_EQ(regs.pc, 0x8001);

    machine.interrupt = 0x0028;
    EXPECT_EQ(machine.core.step(), 20u);
    EXPECT_EQ(regs.pc, 0x0028);
    EXPECT_EQ(regs.af, 0x1200 | flag_z);
    EXPECT_EQ(machine.writes, "7ffe 01\n7fff 80\n7ffc 60\n7ffd 12\n");
    EXPECT_EQ(machine.core.step(), 14u);
    EXPECT_EQ(regs.pc, 0x8001);
    EXPECT_EQ(regs.af, 0x1200 | flag_i | flag_z);
    EXPECT_EQ(machine.core.step(), 2u);
    EXPECT_EQ(regs.pc, 0x8002) << "still halted";
}

TEST(Tlcs90Interrupts, SwiIsTakenWithInterruptsOff) {
    Tlcs90Machine machine{swi};
    EXPECT_EQ(machine.core.step(), 20u);
    EXPECT_EQ(machine.core.regs.pc, 0x0010);
    // AF lies on top of the return address and is dropped to reach it.
    machine.core.pop();
    EXPECT_EQ(machine.core.pop(), 0x8001);
}

TEST(Tlcs90Interrupts, WaitForTheInstructionAfterEi) {
    struct Case {
        std::initializer_list<uint8_t> program;
        int steps;  // instructions before the interrupt is taken; 0 if it never is
        const char* why;
    };
    for (const Case& c :
         {Case{{ei, nop, nop}, 2, "the next instruction"}, Case{{ei, ei, nop, nop}, 3, "EI does not count"},
          Case{{ei, 0xC6, 0x00, nop}, 2, "a jump that is not taken does"}, Case{{ei, halt}, 2, "HALT does"},
          Case{{ei, di, nop, nop, nop}, 0, "DI calls it off"}}) {
        Tlcs90Machine machine(c.program);
        machine.interrupt = 0x0028;
        int steps = 0;
        while (steps < 5 && machine.core.regs.pc != 0x0028) machine.core.step(), ++steps;
        // The step that takes the interrupt counts too, so 2 instructions end the loop at 3.
        // Without an interrupt it stops at 5.
        EXPECT_EQ(steps, c.steps == 0 ? 5 : c.steps + 1) << c.why;
    }

    Tlcs90Machine machine{ei};
    machine.core.regs.f() = flag_i;
    machine.core.step();
    EXPECT_FALSE(machine.core.regs.ei_pending) << "they were on";
}

}  // namespace
}  // namespace ivra
