/*
 * Checks that the saved state of a TMS32031 keeps a fixed layout of 8472 bytes, that bad bytes are
 * refused without side effects, and that a restored chip goes on like the one it was saved from.
 * The first two tests restore the bytes of some_state(), whole or with one defect; the third takes
 * them from a running chip.
 */
#include "base/state.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "base/bytes.h"
#include "machine/chips/tms32031/tms32031_machine.h"

namespace ivra {
namespace {

using namespace tms32031;

// Returns a valid state. Most neighbouring bytes differ, so that the test notices a value at the wrong
// offset.
std::vector<uint8_t> some_state() {
    std::vector<uint8_t> bytes(8472);
    // i * 7 alone repeats every 256 bytes. Adding i / 256 makes bytes that are 256 apart differ by
    // 1.
    for (size_t i = 0; i < bytes.size(); ++i) bytes[i] = static_cast<uint8_t>(i * 7 + i / 256);
    // The exponents alternate between their limits, -128 and 127. The next test shows that 128 is
    // refused.
    for (int n = 0; n < 8; ++n) store_le<int32_t>(&bytes[128 + 4 * n], n % 2 ? 127 : -128);
    std::fill_n(&bytes[160], 96, 0);
    store_le<uint32_t>(&bytes[8456], 0x00FFFFFF);
    for (size_t flag = 8466; flag < 8471; ++flag) bytes[flag] = flag % 2;
    bytes[8471] = 0;
    return bytes;
}

TEST(Tms32031State, HasItsPlaces) {
    const std::vector<uint8_t> bytes = some_state();
    Tms32031Machine machine;
    ASSERT_TRUE(restore_state(machine.core, bytes));
    EXPECT_EQ(machine.r(31), load_le<uint32_t>(&bytes[124]));
    EXPECT_EQ(machine.core.regs.exponent[7], 127);
    EXPECT_EQ(machine.core.read(0x809FFF), load_le<uint32_t>(&bytes[8444]));
    EXPECT_EQ(machine.core.cycles(), load_le<uint64_t>(&bytes[8448]));
    EXPECT_EQ(machine.core.regs.pc, 0xFFFFFFu);
    EXPECT_EQ(state_of(machine.core), bytes);
}

TEST(Tms32031State, NothingChangesWhenItIsRefused) {
    Tms32031Machine machine;
    machine.run(5);
    const std::vector<uint8_t> before = state_of(machine.core);
    std::vector<uint8_t> bytes = some_state();
    // Each attempt breaks one rule: a byte is missing, an exponent is 128, or the program counter
    // needs 25 bits.
    EXPECT_FALSE(restore_state(machine.core, std::span(bytes).first(8471)));
    store_le<int32_t>(&bytes[128], 128);
    EXPECT_FALSE(restore_state(machine.core, bytes));
    bytes = some_state();
    store_le<uint32_t>(&bytes[8456], 0x01000000);
    EXPECT_FALSE(restore_state(machine.core, bytes));
    EXPECT_EQ(state_of(machine.core), before);
}

// The state is saved in the middle of RPTS, while an interrupt waits.
TEST(Tms32031State, GoesOnWhereItWasSaved) {
    const auto program = {0x13FB0009u,   // rpts 9
                          0x02600001u,   // addi 1,r0
                          0x02610001u};  // addi 1,r1
    Tms32031Machine machine(program), other(program);
    machine.r(reg_ie) = 1;
    machine.r(reg_st) = status_interrupts;
    machine.run(4 + 3);
    machine.core.set_line(0, true);
    machine.run(1);
    ASSERT_TRUE(restore_state(other.core, state_of(machine.core)));
    machine.run(20);
    other.run(20);
    // The return address is that of the third instruction, so the waiting interrupt was accepted
    // only after the repeats of the second had ended.
    EXPECT_EQ(machine.core.read(Tms32031Machine::stack + 1), Tms32031Machine::program_address + 2);
    EXPECT_EQ(state_of(other.core), state_of(machine.core));
}

}  // namespace
}  // namespace ivra
