#include "base/state.h"

#include <gtest/gtest.h>

#include "machine/chips/pic16c71/pic16c71_machine.h"

namespace ivra {
namespace {

TEST(Pic16c71State, HasAPlaceForEverything) {
    std::vector<uint8_t> bytes(128);
    for (size_t place = 8; place < 91; ++place) bytes[place] = static_cast<uint8_t>(place);
    bytes[33] = 0x01;  // PC
    bytes[34] = 5;     // the stack pointer
    bytes[42] = 0;     // the prescaler, which is always 0 while OPTION assigns it to the watchdog
    bytes[50] = 2;     // ADCON1
    bytes[54] = 1;     // asleep
    Pic16c71Machine machine;
    ASSERT_TRUE(restore_state(machine.core, bytes));
    const Pic16c71Registers& regs = machine.core.regs;
    EXPECT_EQ(machine.core.cycles(), 0u);
    EXPECT_EQ(regs.stack[0], 0x1110);
    EXPECT_EQ(regs.pc, 0x120);
    EXPECT_EQ(regs.w, 35);
    EXPECT_EQ(regs.option, 40);
    EXPECT_EQ(regs.tris_b, 47);
    EXPECT_EQ(regs.adres, 51);
    EXPECT_EQ(regs.port_b_inputs, 53);
    EXPECT_EQ(regs.general[0], 55);
    EXPECT_EQ(regs.general[35], 90);
    EXPECT_EQ(state_of(machine.core), bytes);

    EXPECT_FALSE(restore_state(machine.core, std::span(bytes).first(127)));
    EXPECT_EQ(state_of(machine.core), bytes);
}

// Even after loading nonsense, the core stays within its program and its stack, and time never runs
// backwards.
TEST(Pic16c71State, NonsenseLeadsNowhere) {
    Pic16c71Machine machine{0x0008};  // return
    ASSERT_TRUE(restore_state(machine.core, std::vector<uint8_t>(128, 0xFF)));
    EXPECT_EQ(machine.core.regs.pc, 0x1FF);
    EXPECT_EQ(machine.core.regs.stack_pointer, 7);

    std::vector<uint8_t> bytes(128);
    bytes[0] = 200;    // cycles
    bytes[8] = 100;    // the end of a conversion
    bytes[33] = 1;     // PC
    bytes[39] = 0x40;  // INTCON: the converter's interrupt is enabled
    bytes[54] = 1;     // asleep
    ASSERT_TRUE(restore_state(machine.core, bytes));
    machine.core.run_until(210);
    EXPECT_EQ(machine.core.cycles(), 210u);
    EXPECT_EQ(machine.core.regs.pc, 0x10A);
}

TEST(Pic16c71State, ResetLeavesThePinsToTheBoard) {
    Pic16c71Machine machine{0x0081};
    machine.core.set_port_b(0xEF);
    machine.core.run_until(10);
    machine.file(0x20) = 1;
    machine.core.reset();
    Pic16c71Machine fresh;
    fresh.core.set_port_b(0xEF);
    EXPECT_EQ(state_of(machine.core), state_of(fresh.core));
    EXPECT_EQ(machine.core.regs.status, 0x18);
    EXPECT_EQ(machine.core.regs.option, 0xFF);
    EXPECT_EQ(machine.core.regs.tris_a, 0x1F);
    EXPECT_EQ(machine.core.regs.tris_b, 0xFF);
}

}  // namespace
}  // namespace ivra
