/*
 * Checks that the state of an ADSP-2115 core survives being turned into bytes and read back.
 * `state_of` makes the bytes, and `restore_state` loads them into a core and returns whether it
 * accepted them. One test compares how two machines run on after a restore, one pins the offsets
 * of chosen values, and one offers bytes with an invalid value.
 */
#include "base/state.h"

#include <gtest/gtest.h>

#include <random>

#include "machine/chips/adsp2115/adsp2115_machine.h"

namespace ivra {
namespace {

using namespace adsp2115;

TEST(Adsp2115State, GoesOnInAnotherMachine) {
    std::mt19937 random(1);
    for (int turn = 0; turn < 50; ++turn) {
        Adsp2115Machine first, second;
        for (uint32_t& word : first.core.program) word = random() & 0xFFFFFF;
        // The device value is a member of the machine and not of the core, so a restore does not
        // bring it along. Both machines need the same one to run alike.
        first.device = second.device = static_cast<uint16_t>(random());
        for (int part = 0; part < 20; ++part) {
            first.core.regs.status.imask = 0x3F;
            first.core.pulse_interrupt(static_cast<Adsp2115Interrupt>(random() % 6));
            first.core.run(random() % 200);
            // The first machine has just run alone. Emptying both lists leaves only the accesses
            // of the 100 that follow the restore to be compared.
            first.accesses.clear();
            second.accesses.clear();
            ASSERT_TRUE(restore_state(second.core, state_of(first.core)));
            for (Adsp2115Machine* machine : {&first, &second}) machine->core.run(100);
            ASSERT_EQ(first.core.regs, second.core.regs);
            ASSERT_EQ(first.core.data, second.core.data);
            ASSERT_EQ(first.accesses, second.accesses);
        }
    }
}

TEST(Adsp2115State, HasAPlaceForEverything) {
    Adsp2115Machine machine;
    Adsp2115& core = machine.core;
    core.program[1] = 0x123456;
    core.data[0] = 0x1001;
    core.control[0] = 0x1002;
    core.regs.bank.r[0] = 0x1003;
    core.regs.other_bank.r[0] = 0x1004;
    core.regs.i[0] = 0x1005;
    core.regs.l[0] = 0x1006;
    core.regs.base[0] = 0x1007;
    core.regs.m[0] = -2;
    core.regs.pc_stack.entries[0] = 0x1008;
    core.regs.count_stack.entries[0] = 0x1009;
    core.regs.loop_stack.entries[0] = 0x100A;
    core.regs.status_stack.entries[0].mstat = 0x0B;
    core.run(5);
    const auto bytes = state_of(core);
    ASSERT_EQ(bytes.size(), 5616u);
    // A program word takes four bytes, so `program[1]` starts at 4 and its low half is 0x3456. M0
    // is stored in two's complement, so -2 reads as 0xFFFE. The 5 at 5608 comes from `run(5)`.
    for (const auto& [place, value] : {std::pair{4, 0x3456},
                                       {4096, 0x1001},
                                       {5120, 0x1002},
                                       {5184, 0x1003},
                                       {5232, 0x1004},
                                       {5280, 0x1005},
                                       {5312, 0x1006},
                                       {5344, 0x1007},
                                       {5376, 0xFFFE},
                                       {5408, 0x1008},
                                       {5472, 0x1009},
                                       {5488, 0x100A},
                                       {5504, 0x000B},
                                       {5608, 5}})
        EXPECT_EQ(load_le<uint16_t>(&bytes[static_cast<size_t>(place)]), value) << place;
}

TEST(Adsp2115State, IsRefusedWhenItWouldLeadAstray) {
    Adsp2115Machine machine;
    const auto good = state_of(machine.core);
    struct Case {
        const char* what;
        size_t place;
        uint16_t value;
    };
    // I0 has 14 bits, so 0x4000 is the first value that is too large. M0 is signed, so 0x2000 is
    // already out of range. The depths are one more than the 16 and 4 entries of their stacks.
    for (const Case& c : {Case{"I0", 5280, 0x4000},
                          {"L7", 5340, 0x4000},
                          {"base of I0", 5344, 0x4000},
                          {"M0", 5376, 0x2000},
                          {"PC stack", 5408, 0x4000},
                          {"count stack", 5472, 0x4000},
                          {"loop stack", 5490, 4},
                          {"MSTAT on the stack", 5504, 0x80},
                          {"PC stack's depth", 5520, 17},
                          {"loop stack's depth", 5524, 5},
                          {"PC", 5528, 0x4000}}) {
        auto bad = good;
        store_le<uint16_t>(&bad[c.place], c.value);
        bad[4096] = 1;  // a valid change to data, which must be refused along with the invalid value
        EXPECT_FALSE(restore_state(machine.core, bad)) << c.what;
        // A refusal must leave the core as it was, so the next case also starts from the good
        // state.
        EXPECT_EQ(state_of(machine.core), good) << c.what;
    }
    EXPECT_TRUE(restore_state(machine.core, good));
}

}  // namespace
}  // namespace ivra
