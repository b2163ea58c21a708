// The SH-4's state in save files.
#include "base/state.h"

#include <gtest/gtest.h>

#include <numeric>

#include "machine/chips/sh4/sh4_machine.h"

namespace ivra {
namespace {

// These tests save a core with state_of() and load the bytes with restore_state(), mostly into a
// second machine. They fix the offsets of the saved fields, and check that cycles already used by
// a delay slot survive, that saving has no side effects, and that a refused state leaves the core
// as it was. RAM is not part of the core's state, so a test that runs code after loading has to
// put the program there again.
TEST(Sh4State, LayoutOfTheFile) {
    Sh4Machine machine;
    auto& regs = machine.core.regs;
    // Each group of registers gets its own range of values, so a field at the wrong offset shows
    // up. For example, R15 is 0x10F and is expected at 15 * 4 = 60.
    std::iota(regs.r.begin(), regs.r.end(), 0x100u);
    std::iota(regs.bank.begin(), regs.bank.end(), 0x200u);
    std::iota(regs.fr.begin(), regs.fr.end(), 0x300u);
    std::iota(regs.xf.begin(), regs.xf.end(), 0x400u);
    regs.pr = 1;
    regs.sgr = 9;
    regs.t = 1;
    regs.fpul = 10;
    machine.core.onchip.set_nmi_line(true);
    machine.core.write(0xFFD8000C, 4, 0x500);
    machine.core.set_run_state(Sh4Core::RunState::Sleeping);

    const std::vector<uint8_t> bytes = state_of(machine.core);
    ASSERT_EQ(bytes.size(), 1056u);
    struct {
        size_t offset;
        uint32_t value;
    } const words[] = {
        {60, 0x10F},
        {64, regs.pc},
        {68, sh4::sr_md | 1},
        {72, 1},
        {104, 9},
        {108, 0x200},
        {140, 0x300},
        {264, 0x40F},
        {268, 10},
        {272, regs.fpscr},
        {276, 2},
        {288 + 12, 0x1C0},
        {288 + 16 * 44 + 12, 0x5A0},
        {1016, 0x500},
        {1048, 0},
    };
    for (const auto& [offset, value] : words) EXPECT_EQ(load_le<uint32_t>(&bytes[offset]), value) << offset;

    Sh4Machine other;
    ASSERT_TRUE(restore_state(other.core, bytes));
    EXPECT_EQ(other.core.regs, regs);
    EXPECT_EQ(other.core.run_state(), Sh4Core::RunState::Sleeping);
    // Saving again also covers what the two comparisons above leave out, such as the NMI line and
    // the timer's count.
    EXPECT_EQ(state_of(other.core), bytes);
}

TEST(Sh4State, OverrunGoesOn) {
    Sh4Machine machine;
    machine.put(Sh4Machine::ram, {0xAFFE, 0x7101});
    // BRA uses the only cycle, and the ADD in its delay slot runs one cycle too far. Both machines
    // must pay for it in their next slice, so R1 stays 1 there and becomes 2 only in the slice
    // after that.
    machine.core.run(1);
    const auto bytes = state_of(machine.core);
    Sh4Machine other;
    ASSERT_TRUE(restore_state(other.core, bytes));
    other.put(Sh4Machine::ram, {0xAFFE, 0x7101});
    for (Sh4Machine* either : {&machine, &other}) {
        either->core.run(1);
        EXPECT_EQ(either->core.regs.r[1], 1u);
        either->core.run(1);
        EXPECT_EQ(either->core.regs.r[1], 2u);
    }
}

TEST(Sh4State, SavingChangesNothing) {
    Sh4Machine machine;
    machine.put(Sh4Machine::ram, {0x7101, 0xAFFD, 0x0009});
    machine.core.run(3);
    // Without memory_changed(), the core keeps running the old code. Saving the state must not change that.
    store_le<uint16_t>(machine.memory.data(), 0x7102);
    state_of(machine.core);
    machine.core.run(3);
    // Each round of three cycles adds 1 with the old code. With the new word, R1 would be 3.
    EXPECT_EQ(machine.core.regs.r[1], 2u);
}

TEST(Sh4State, NonsenseIsRefused) {
    Sh4Machine machine;
    machine.put(Sh4Machine::ram, {0x7101, 0xAFFD, 0x0009});
    machine.core.run(9);
    const auto sound = state_of(machine.core);
    struct {
        const char* what;
        size_t offset;
        uint32_t value;
    } const cases[] = {
        {"run state", 276, 3},          {"interrupt behind the last", 284, 45},
        {"interrupt", 284, 0xFFFFFFFE}, {"interrupt far away", 284, 0x7FFFFFFF},
        {"overrun", 1048, 0x80000000},
    };
    for (const auto& [what, offset, value] : cases) {
        auto bytes = sound;
        store_le<uint32_t>(&bytes[offset], value);
        // This changes R0, which is valid with any value. If loading stored some fields before it
        // found the bad one, the comparison below would show it.
        bytes[0] ^= 1;
        EXPECT_FALSE(restore_state(machine.core, bytes)) << what;
        EXPECT_EQ(state_of(machine.core), sound) << what;
    }
}

}  // namespace
}  // namespace ivra
